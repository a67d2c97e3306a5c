#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/UnitTestXML.h"

namespace Lumra {
namespace {

TEST(UnitTestXML, SumsUpWhatRan) {
  const TDateTime start = EncodeDateTime({2024, 5, 6, 7, 8, 9, 10});
  const auto run = GetResultsTotal({{.Result = true,
                                     .Executed = true,
                                     .Name = u"\"a\"",
                                     .Message = u"x]]>",
                                     .Time = 5,
                                     .StartTime = start,
                                     .EndTime = start},
                                    {.Executed = true, .Time = 7},
                                    {.Time = 100}},
                                   u"R&D");
  const String text = run.AsXmlString();
  EXPECT_TRUE(text.starts_with(
      u"<KWUnitTestRun Name=\"R&amp;D\" TotalRun=\"3\" TotalNotRun=\"1\" TotalPassed=\"1\" "
      u"TotalFailed=\"1\" TotalDuration=\"12\"><Results><KWUnitTestResult Name=\"&quot;a&quot;\" "
      u"Executed=\"true\" Result=\"true\" Time=\"5\" StartTime=\"2024-05-06T07:08:09.010\" "
      u"EndTime=\"2024-05-06T07:08:09.010\"> <Message><![CDATA[x]>]]></Message> "
      u"<StackTrace><![CDATA[]]></StackTrace></KWUnitTestResult><KWUnitTestResult "))
      << ToUtf8(text);
  EXPECT_TRUE(text.ends_with(u"</KWUnitTestResult></Results></KWUnitTestRun>"));
}

}  // namespace
}  // namespace Lumra
