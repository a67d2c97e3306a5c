#include "Lumra/Core/Toolbox/ScriptDeclarations.h"

#include "Lumra/Base/Format.h"

namespace Lumra {

static StringView DotNetName(const TTypeInfo& type) {
  switch (type.Kind) {
    case TTypeKind::Integer:
      return type.Maximum > std::numeric_limits<uint32_t>::max() ? u"Object" : u"Int32";
    case TTypeKind::Boolean:
    case TTypeKind::Enumeration:
      return u"Int32";
    case TTypeKind::Float:
      return u"Double";
    case TTypeKind::Character:
      return u"Char";
    case TTypeKind::Set:
      return u"Byte";
    case TTypeKind::Text:
      return u"String";
    case TTypeKind::Strings:
      return type.Name;
    case TTypeKind::Variant:
    case TTypeKind::Interface:
      break;
  }
  return u"Object";
}

static String WithType(StringView name, const TTypeInfo& type) {
  return Format(u"%s : %s", name, DotNetName(type));
}

static String DeclareMethod(StringView name, const TMethodInfo& method) {
  const bool isUnknown = method.TakesAnyNumber && method.Parameters.empty();
  String text = isUnknown ? u"(const args : Object" : u"";
  for (size_t i = 0; i < method.Parameters.size(); ++i) {
    const TTypeInfo& type = method.TakesAnyNumber ? TypeInfo<Variant>() : *method.ParameterTypes[i];
    text += (i == 0 ? u"(const " : u", const ") + WithType(method.Parameters[i], type);
  }
  if (!text.empty()) text += u")";
  text.insert(0, name);
  return method.ResultType ? u"function " + WithType(text, *method.ResultType) + u";"
                           : u"procedure " + text + u";";
}

String DeclarationOf(const TScriptMember& member) {
  const StringView name = member.GetName();
  return member.Property ? u"Property " + WithType(name, *member.Property->Type) + u";"
                         : DeclareMethod(name, *member.Method);
}

String DeclarationOf(const TClassInfo& info) {
  String methods, properties;
  for (const TScriptMember& member : ScriptMembersOf(info)) {
    (member.Method ? methods : properties) += u"  " + DeclarationOf(member) + u"\r\n";
  }
  return u"type\r\n " + info.Name + u" = class\r\n public\r\n" + methods + u" published\r\n" +
         properties + u" end;\r\n";
}

}  // namespace Lumra
