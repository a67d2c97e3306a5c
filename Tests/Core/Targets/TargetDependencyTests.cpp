#include <gtest/gtest.h>

#include "Lumra/Core/Targets/TargetDependency.h"

namespace Lumra {
namespace {

TEST(TargetDependencies, ShareTheirEntriesOnlyWhenAssigned) {
  const auto values = New<TTargetParamValueList>();
  values->AddParamValue(u"Level", u"1");
  const auto first = New<TTargetDependencies>();
  first->Add(u"{A}", values.Get(), true, false);
  first->Add(u"{B}", nullptr, false, true);
  const auto valueOf = [](const ITargetDependencies& dependencies) {
    return dependencies.GetItem(0)->GetParams()->GetParameterValueItem(0)->GetValue();
  };
  values->GetParameterValueItem(0)->SetValue(u"2");
  EXPECT_EQ(valueOf(*first), u"1");

  const auto shared = New<TTargetDependencies>();
  shared->Assign(*first);
  const auto copy = first->Clone();
  first->GetItem(0)->GetParams()->GetParameterValueItem(0)->SetValue(u"3");
  EXPECT_EQ(valueOf(*shared), u"3");
  EXPECT_EQ(valueOf(*copy), u"1");
  EXPECT_TRUE(copy->GetItem(1)->GetResetDependencyChain());
  EXPECT_FALSE(copy->GetItem(1)->GetEnabled());

  EXPECT_EQ(first->IndexOf(u"{b}"), 1);
  first->Delete(*copy->GetItem(0));
  EXPECT_EQ(first->GetCount(), 2);
  first->Delete(*first->GetItem(0));
  EXPECT_EQ(first->IndexOf(u"{A}"), -1);
  EXPECT_EQ(shared->GetCount(), 2);

  // Its own values, as an editor gives them back.
  const auto dependency = shared->GetItem(0);
  dependency->SetParams(*dependency->GetParams());
  EXPECT_EQ(valueOf(*shared), u"3");
}

}  // namespace
}  // namespace Lumra
