#include <gtest/gtest.h>

#include "Lumra/Base/StringList.h"
#include "Lumra/Core/Toolbox/ScriptDeclarations.h"

namespace Lumra {
namespace {

enum class TColour { clRed, clGreen };

class TBrush : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TBrush, TWeakReferencedObject>& info) {
    using T = TBrush;
    info.Published(u"Colours", &T::FColours);
    info.Published(u"IsWet", &T::FIsWet).ScriptName = u"Wet";
    info.Published(u"Lines", &T::FLines);
    info.Published(u"Secret", &T::FIsWet).IsHidden = true;
    info.Method(u"Clean", &T::Clean);
    info.Method(u"Mix", &T::Mix);
    info.Method(u"Blend", &T::Mix).Parameters = {u"First", u"Second"};
    info.Method(u"GetWidth", &T::GetWidth).ScriptName = u"Width";
    info.Method(u"Paint", &T::Paint, u"Colour", u"Text", u"Count", u"Sign", u"Canvas");
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TBrush>(); }

 private:
  void Clean() {}
  Variant Mix(TArguments) { return {}; }
  double GetWidth() const { return 1.5; }
  int64_t Paint(TColour, const String&, int, char16_t, const Ref<IInterface>&) { return 0; }

  TSet<TColour> FColours;
  bool FIsWet = false;
  Ref<TStringList> FLines;
};

TEST(Declarations, TellWhatScriptsSeeOfAClass) {
  EXPECT_EQ(DeclarationOf(ClassInfoOf<TBrush>()),
            u"type\r\n"
            u" TBrush = class\r\n"
            u" public\r\n"
            u"  function Blend(const First : Object, const Second : Object) : Object;\r\n"
            u"  procedure Clean;\r\n"
            u"  function Mix(const args : Object) : Object;\r\n"
            u"  function Paint(const Colour : Int32, const Text : String, const Count : Int32, "
            u"const Sign : Char, const Canvas : Object) : Object;\r\n"
            u"  function Width : Double;\r\n"
            u" published\r\n"
            u"  Property Colours : Byte;\r\n"
            u"  Property Lines : TStrings;\r\n"
            u"  Property Wet : Int32;\r\n"
            u" end;\r\n");
}

}  // namespace
}  // namespace Lumra
