#pragma once

#include "Base/Streams.h"
#include "Base/StringList.h"
#include "Core/Interfaces/Types.h"
#include "Core/Serialization/SerializableObject.h"
#include "Tests/Core/Interfaces/Fakes.h"

namespace Lumra {

/// Keeps what is read into it, of any class.
class TBlock : public TSerializableObject {
 public:
  static void Describe(TDescription<TBlock, TSerializableObject>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TBlock>(); }

  void CreateEx(const Ref<ISerializable>& parent, const String& originalClass) override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const Ref<ISerializable>& child) override;
  void Loaded() override;

  std::vector<Ref<TBlock>> Children;
  String Name, Notes;
  String Events;  // in the order in which they came
};

/// The root.
class TTestProject : public TFakeProjectOn<TBlock> {
 public:
  static void Describe(TDescription<TTestProject, TBlock>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TTestProject>(); }

  using TBlock::Name;
};

/// A property of each kind.
class TItem : public TBlock, public virtual ICustomPropertyObject {
 public:
  static void Describe(TDescription<TItem, TBlock>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TItem>(); }

  void UpdateProperty(const String& name, const String& value) override;
  bool HasProperty(const String& name) const override { return name == u"size"; }
  void WriteProperties(ICustomPropertyWriter& writer) override;

  bool IsQuiet = false, IsShown = true;
  int Count = 0;
  int64_t Big = 0;
  double Factor = 0;
  TDateTime Date;
  char16_t Mark = 0;
  TVariableType Kind = TVariableType::btVariant;
  TVariableTypes Kinds;
  Variant Any = 1;
  Ref<TStringList> Lines = Lumra::New<TStringList>();
  String Password, Token;
  String Secret;  // a public property
  TScriptProperty Script;
  String CustomSize;

 private:
  void SetCount(int count);
};

void RegisterObjects();

Ref<TBlock> Load(StringView text);
String Save(TBlock& project);

}  // namespace Lumra
