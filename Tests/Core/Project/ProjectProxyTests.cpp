#include <gtest/gtest.h>

#include "Core/Project/ProjectProxy.h"
#include "Tests/Core/Project/Shared.h"
#include "Tests/Core/ProjectObjects/Objects.h"

namespace Lumra {
namespace {

TEST(ProjectProxy, KeepsItsObjectsToItself) {
  RegisterProjects();
  const auto project = New<TKWProject>();
  const auto proxy = NewProjectProxy(project);
  const auto shared = New<TTestObject>(u"Shared"), hidden = New<TTestObject>(u"Sources");
  const auto own = New<TTestObject>(u"sources");
  project->GetProjectObjectService()->RegisterObject(hidden);
  project->GetProjectObjectService()->RegisterObject(shared);
  const auto service = proxy->GetProjectObjectService();
  EXPECT_EQ(service->GetRegisteredObject(u"Sources", u"FileSetObject"), hidden);
  EXPECT_FALSE(service->IsDuplicateObject(u"Sources", u"FileSetObject"));
  service->RegisterObject(own);

  EXPECT_EQ(service->GetRegisteredObject(u"Sources", u"FileSetObject"), own);
  EXPECT_EQ(service->AquireProjectObject(u"Shared", u"FileSetObject"), shared);
  service->ReleaseObject(*shared);
  EXPECT_EQ(project->GetProjectObjectList()->FindObjectByName(u"Sources"), hidden);
  EXPECT_EQ(proxy->GetProjectObjectList()->ToList(),
            (std::vector<Ref<IProjectObject>>{own, shared}));
  proxy->ResetProjectObjects();
  EXPECT_EQ(hidden->Resets + shared->Resets + own->Resets, 3);
}

TEST(ProjectProxy, IsTheProjectInAllElse) {
  RegisterProjects();
  const auto project = New<TKWProject>();
  const auto proxy = NewProjectProxy(NewProjectProxy(project));
  proxy->SetName(u"Demo");
  proxy->SetEditPassword(u"x");
  EXPECT_EQ(project->GetName(), u"Demo");
  EXPECT_EQ(project->GetEditPassword(), u"x");
  EXPECT_EQ(proxy->GetActionLists(), project->GetActionLists());
  EXPECT_EQ(Supports<IKWProjectProxy>(proxy)->RootProject(), project);
}

}  // namespace
}  // namespace Lumra
