#include "Lumra/Languages/ScriptLanguage.h"

#include <benchmark/benchmark.h>

#include "Lumra/Base/ClassInfo.h"

namespace Lumra {
namespace {

class TVariables : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TVariables, TWeakReferencedObject>& info) {
    info.Published(u"Configuration", &TVariables::FConfiguration);
    info.Published(u"Version", &TVariables::FVersion);
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TVariables>(); }

 private:
  String FConfiguration = u"Release";
  int FVersion = 8;
};

const IScriptNames& Names() {
  static const TScriptNames& names = *[] {
    auto* const all = new TScriptNames;
    all->Items = {{u"Variables", DispatchFor(New<TVariables>()), true}};
    return all;
  }();
  return names;
}

/// As a run does it: the engine comes fresh out of the pool for each condition.
void EvaluateCondition(benchmark::State& state, StringView name, StringView condition) {
  const auto language = CreateScriptLanguage(name, Names());
  for (auto _ : state) {
    if (!language->Eval(condition).AsBoolean()) std::abort();
    language->Close();
  }
}
BENCHMARK_CAPTURE(EvaluateCondition, JavaScript, u"JavaScript",
                  u"Configuration == 'Release' && Version > 7")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EvaluateCondition, VBScript, u"VBScript",
                  u"Configuration = \"Release\" And Version > 7")
    ->Unit(benchmark::kMicrosecond);

void CallProcedure(benchmark::State& state) {
  const auto language = CreateScriptLanguage(u"JavaScript", Names());
  language->Load(u"function Next(step) { Version = Version + step; return Version }");
  Variant one = 1;
  for (auto _ : state) benchmark::DoNotOptimize(language->Call(u"Next", {&one, 1}));
}
BENCHMARK(CallProcedure)->Unit(benchmark::kMicrosecond);

void CreateLanguage(benchmark::State& state) {
  for (auto _ : state) CreateScriptLanguage(u"JavaScript", Names())->Eval(u"1");
}
BENCHMARK(CreateLanguage)->Unit(benchmark::kMicrosecond);

void RunVBProcedure(benchmark::State& state, StringView body) {
  const auto language = CreateScriptLanguage(u"VBScript", Names());
  language->Load(u"Sub Work\n" + String(body) + u"\nEnd Sub");
  for (auto _ : state) language->Call(u"Work", {});
}
/// Python needs 0.37 s for the same loop with "while", 0.22 with "for".
BENCHMARK_CAPTURE(RunVBProcedure, TenMillionAdditions,
                  u"s = 0: n = 0\nDo While n < 10000000: s = s + 1: n = n + 1: Loop")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RunVBProcedure, TenMillionAdditionsByFor,
                  u"s = 0\nFor n = 1 To 10000000: s = s + 1: Next")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RunVBProcedure, MillionCalls,
                  u"For n = 1 To 1000000: s = Inc(s): Next\nEnd Sub\n"
                  u"Function Inc(x): Inc = x + 1: End Function\nSub Rest")
    ->Unit(benchmark::kMillisecond);
/// Takes for ever when each line copies all before it.
BENCHMARK_CAPTURE(RunVBProcedure, TextOf100000Lines,
                  u"For n = 1 To 100000: s = s & \"line \" & n & vbCrLf: Next")
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Lumra
