#include <benchmark/benchmark.h>

#include "Base/ClassInfo.h"
#include "Platform/ScriptLanguage.h"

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

const Ref<IDispatch>& Variables() {
  static const Ref<IDispatch> variables = DispatchFor(New<TVariables>());
  return variables;
}

/// As a run does it: the engine comes fresh out of the pool for each condition.
void EvaluateCondition(benchmark::State& state) {
  const auto language = CreateScriptLanguage(u"JavaScript");
  for (auto _ : state) {
    language->AddNamedItem(u"Variables", Variables(), true);
    if (!language->Eval(u"Configuration == 'Release' && Version > 7").AsBoolean()) std::abort();
    language->Close();
  }
}
BENCHMARK(EvaluateCondition)->Unit(benchmark::kMicrosecond);

void CallProcedure(benchmark::State& state) {
  const auto language = CreateScriptLanguage(u"JavaScript");
  language->AddNamedItem(u"Variables", Variables(), true);
  language->Load(u"function Next(step) { Version = Version + step; return Version }");
  Variant one = 1;
  for (auto _ : state) benchmark::DoNotOptimize(language->Call(u"Next", {&one, 1}));
}
BENCHMARK(CallProcedure)->Unit(benchmark::kMicrosecond);

void CreateLanguage(benchmark::State& state) {
  for (auto _ : state) CreateScriptLanguage(u"JavaScript")->Eval(u"1");
}
BENCHMARK(CreateLanguage)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Lumra
