#include "Core/Stepping/ProjectRunner.h"

#include <benchmark/benchmark.h>

#include "Tests/Core/Project/Shared.h"
#include "Tests/Core/Stepping/Actions.h"
#include "Tests/Core/Stepping/FakeApplication.h"

namespace Lumra {
namespace {

/// Says one line.
class TSay : public TWork {
  bool Execute() override { return LogInfo(u"Building"), true; }
};

/// A loop over two actions, with one subscriber that takes every record.
void RunActions(benchmark::State& state) {
  RegisterProjects();
  const auto project = LoadProject(u"project\nbegin\nend\n");
  const auto root = project->GetActionLists()->GetStartActionList()->GetRootAction();
  const int passes = int(state.range(0));
  const Ref<IKWAction> loop = New<TLoop>(passes);
  for (const Ref<IKWAction>& action : {Ref<IKWAction>(New<TSay>()), Ref<IKWAction>(New<TWork>())}) {
    action->SetParent(loop);
  }
  loop->SetParent(root);
  for (const auto& action : {loop, loop->GetChildAction(0), loop->GetChildAction(1)}) {
    action->SetRootObject(Supports<ISerializable>(project));
  }
  const auto application = New<TFakeApplication>(project);
  const auto dispatcher = TMessageDispatcherFactory::CreateDispatcher();
  std::atomic<int> records = 0;
  dispatcher->SetTarget([&](const TMessage&) { ++records; });
  dispatcher->SetChannel(application->GetActionMessageChannel());

  TProjectRunner runner;
  bool hasCompleted;
  runner.OnCompleted = [&](TProjectRunner&) { hasCompleted = true; };
  runner.Init(New<TStepper>());
  runner.SetProject(application, project);
  for (auto _ : state) {
    hasCompleted = false;
    runner.Run();
    while (!hasCompleted) {
      runner.Pump();
      TEvent().Wait(1);
    }
  }
  dispatcher->SetTarget({});
  dispatcher->SetChannel(nullptr);
  state.SetItemsProcessed(state.iterations() * 3 * passes);
}
BENCHMARK(RunActions)->Arg(20'000)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace Lumra
