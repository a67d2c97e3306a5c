#include "Tests/Core/TextFormat/Objects.h"

#include "Core/Serialization/Registry.h"
#include "Core/TextFormat/Reader.h"
#include "Core/TextFormat/Writer.h"

namespace Lumra {

void TBlock::Describe(TDescription<TBlock, TSerializableObject>& info) {
  info.SerializeName = u"block";
  info.Published(u"Name", &TBlock::Name);
  info.Published(u"Notes", &TBlock::Notes);
}

void TBlock::CreateEx(const Ref<ISerializable>& parent, const String& originalClass) {
  TSerializableObject::CreateEx(parent, originalClass);
  const auto block = Supports<TBlock>(parent);
  Events = u"in " + (block ? block->Name : u"nothing") + u"; ";
}

void TBlock::GetChildren(const TSerializeChildProc& proc) {
  for (const auto& child : Children) proc(child);
}

void TBlock::AddChildObject(const Ref<ISerializable>& child) {
  Children.push_back(Supports<TBlock>(child));
  Events += u"got " + Children.back()->Name + u"; ";
}

void TBlock::Loaded() {
  const bool isReading = GetObjectStates().Contains(TObjectState::osReading);
  Events += isReading ? u"loaded; " : u"loaded as root; ";
}

void TTestProject::Describe(TDescription<TTestProject, TBlock>& info) {
  info.SerializeName = u"project";
  info.Published(u"Cipher", &TTestProject::CryptoAlgorithm).Default = 0;
}

void TItem::Describe(TDescription<TItem, TBlock>& info) {
  using T = TItem;
  info.SerializeName = u"item";
  info.Published(u"IsQuiet", &T::IsQuiet);
  info.Published(u"IsShown", &T::IsShown).Default = true;
  info.Published(u"Count", &T::Count, &T::SetCount).Default = 0;
  info.Published(u"Big", &T::Big);
  info.Published(u"Factor", &T::Factor);
  info.Published(u"Date", &T::Date);
  info.Published(u"Mark", &T::Mark);
  info.Published(u"Kind", &T::Kind).Default = 0;
  info.Published(u"Kinds", &T::Kinds);
  info.Published(u"Any", &T::Any);
  info.Published(u"Lines", &T::Lines);
  info.Published(u"Password", &T::Password).EncryptedWith = u"";
  info.Published(u"Token", &T::Token).EncryptedWith = u"TokenKey";
  info.Published(u"Script", &T::Script);
  info.Published(u"Secret", &T::Secret).IsPublished = false;
}

void TItem::SetCount(int count) {
  if (count < 0) throw Exception(u"Count must not be negative");
  Count = count;
}

void TItem::UpdateProperty(const String&, const String& value) { CustomSize = value; }

void TItem::WriteProperties(ICustomPropertyWriter& writer) {
  writer.WriteProperty(u"Size", TCustomPropType::ptString, CustomSize);
}

void RegisterObjects() {
  Serialization::RegisterTypes();
  TSerializationRegistry::RegisterClasses<TBlock, TTestProject, TItem>();
}

Ref<TBlock> Load(StringView text) {
  TMemoryStream stream(TEncoding::UTF16LE.Encode(u"\xFEFF" + String(text)));
  return Supports<TBlock>(TDSLProjectReader::LoadFromStream(stream));
}

String Save(TBlock& project) {
  TMemoryStream stream;
  TDSLWriter().WriteToStream(project, stream, TEncoding::UTF16LE);
  return DecodeText(stream.GetBytes()).Text;
}

}  // namespace Lumra
