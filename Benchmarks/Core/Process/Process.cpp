#include "Core/Process/Process.h"

#include <benchmark/benchmark.h>

namespace Lumra {
namespace {

const bool IsRegistered = (Process::RegisterTypes(), true);

class TCounter : public TWeakReferencedObject, public virtual IStdIOCallback {
 public:
  void OnStdOutData(IProcess&, const String& text) override { Size += text.size(); }
  void OnStdErrData(IProcess&, const String&) override {}

  size_t Size = 0;
};

// Lines of 60 characters.
Ref<IProcess> PrintLines(int bytes) {
  const auto process = TProcess::NewProcess();
  process->SetExecutable(u"sh");
  process->SetParams(
      u"-c \"yes 'A line of common length, as compilers print it by thousands' | head -c " +
      NumberToText(bytes) + u"\"");
  return process;
}

void CaptureOutput(benchmark::State& state) {
  constexpr int Bytes = 200'000'000;
  const auto process = PrintLines(Bytes);
  const auto counter = New<TCounter>();
  process->SetCallBack(counter);
  for (auto _ : state) process->Execute();
  if (counter->Size < Bytes / 2) state.SkipWithError("output is missing");
  state.SetBytesProcessed(state.iterations() * Bytes);
}
BENCHMARK(CaptureOutput)->UseRealTime()->Unit(benchmark::kMillisecond);

void CaptureList(benchmark::State& state) {
  constexpr int Bytes = 200'000'000;
  const auto process = PrintLines(Bytes);
  for (auto _ : state) process->ExecuteAndCapture(*New<TStringList>());
  state.SetBytesProcessed(state.iterations() * Bytes);
}
BENCHMARK(CaptureList)->UseRealTime()->Unit(benchmark::kMillisecond);

void StartProgram(benchmark::State& state) {
  const auto process = TProcess::NewProcess();
  process->SetExecutable(u"true");
  for (auto _ : state) process->ExecuteAndCapture(*New<TStringList>());
}
BENCHMARK(StartProgram)->UseRealTime()->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Lumra
