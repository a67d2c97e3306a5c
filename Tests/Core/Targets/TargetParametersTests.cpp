#include <gtest/gtest.h>

#include "Lumra/Core/Targets/TargetParameters.h"
#include "Tests/Core/Project/TestProjects.h"

namespace Lumra {
namespace {

using enum TTargetParamType;
using enum TVariableType;

TEST(TargetParameters, HaveATypeOfTheirOwnAndOneScope) {
  RegisterProjects();
  const auto parameters = New<TTargetParametersCollection>();
  const auto parameter = parameters->AddNewParameter(u"Level");
  EXPECT_EQ(parameter->GetVariableType(), btString);
  static constexpr std::pair<TTargetParamType, TVariableType> Types[] = {
      {paBoolean, btBoolean}, {paDateTime, btDateTime}, {paInteger, btInteger},
      {paFloat, btDouble},    {paString, btString},
  };
  for (const auto& [type, variableType] : Types) {
    parameter->SetParamType(type);
    EXPECT_EQ(parameter->GetVariableType(), variableType);
  }
  parameter->SetVariableScope(TVariableScope::vtProject);
  EXPECT_EQ(parameter->GetVariableScope(), TVariableScope::vtParameters);
}

TEST(TargetParameters, AreFoundByNameInAnyCase) {
  RegisterProjects();
  const auto parameters = New<TTargetParametersCollection>();
  parameters->AddNewParameter(u"Level");
  const auto second = parameters->AddNewParameter(u"LEVEL");
  EXPECT_EQ(parameters->GetCount(), 1);
  EXPECT_EQ(parameters->GetParamByName(u"level"), second);
  parameters->RemoveParam(*second);
  EXPECT_FALSE(parameters->GetParamByName(u"level"));
}

TEST(TargetParameters, AreWrittenByNameWithWhatDiffersFromTheDefault) {
  const StringView text =
      uR"(project
begin
  name = Demo
  projectid = {P}
  target
  begin
    name = Default
    targetid = {T}
    target.args
    begin
      name = TargetParameters
      target.arg
      begin
        displayorder = 0
        name = A
      end
      target.arg
      begin
        defaultvalue = 42
        displayorder = 7
        name = b
        paramtype = paInteger
        returnvalueto = Result
      end
      target.arg
      begin
        displayorder = 0
        name = c
      end
    end
    rootaction
    begin
    end
    target.dependencies
    begin
      target.dependency
      begin
        enabled = false
        resetdependencychain = true
        targetid = {U}
        target.argvalue
        begin
          outvariablename = Result
          value = %LEVEL%
          variablename = b
        end
      end
    end
  end
end)";
  EXPECT_EQ(SaveProject(*LoadProject(text)), Lines(text));
}

}  // namespace
}  // namespace Lumra
