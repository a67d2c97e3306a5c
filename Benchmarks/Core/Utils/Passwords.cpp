#include "Lumra/Core/Utils/Passwords.h"

#include <benchmark/benchmark.h>

namespace Lumra {
namespace {

/// Output of compilers, beside as many secrets as the range says.
void HideInOutput(benchmark::State& state) {
  static int count = 0;
  for (; count < state.range(); ++count) {
    KeepHidden(u"ghp_" + NumberToText(int64_t(count) * 7'919'473'501) + u"Qx/+" +
               NumberToText(count));
  }
  String text;
  while (text.size() < 10'000) {
    text += u"[ 45%] g++ -O2 -DNAME=\\\"app\\\" -Iinclude -c engine/unit.cpp -o out/unit.o -MD\n";
  }
  for (auto _ : state) benchmark::DoNotOptimize(HidePasswords(text));
  state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(HideInOutput)->Arg(1)->Arg(100)->Arg(10'000);

}  // namespace
}  // namespace Lumra
