/*
 * Keeps a copy of an open project in plain values and checks that the project still agrees with
 * it. Read turns live objects into a tree of TNode, and Compare walks two such trees and throws
 * EDifference where they first disagree. TDocument holds the expected tree: whoever edits the
 * project must make the same change there before calling Check. A TPath of child indices leads to
 * the same place in both trees, so the order of children matters. Beyond the trees, Check asks the
 * project what its targets are called and which variables its actions see. TRun keeps a project
 * running while it is edited.
 */
#pragma once

#include "Lumra/Base/Format.h"
#include "Lumra/Base/StringList.h"
#include "Lumra/Core/Actions/Custom/BaseUserAction.h"
#include "Lumra/Core/Interfaces/Actions.h"
#include "Lumra/Core/Interfaces/Application.h"
#include "Lumra/Core/Interfaces/BreakPoints.h"
#include "Lumra/Core/Interfaces/OutputMonitors.h"
#include "Lumra/Core/Interfaces/Project.h"
#include "Lumra/Core/Interfaces/Scripts.h"
#include "Lumra/Core/Interfaces/Targets.h"
#include "Lumra/Core/Serialization/Registry.h"
#include "Lumra/Core/Serialization/StoredProperties.h"
#include "Lumra/Core/Stepping/ProjectRunner.h"

namespace Lumra {

// What a project holds, as plain values.

/// In the order in which an action gives its children away.
enum class TRole { Variable, Action, Script, Monitor, Other };

// Children stand in the order in which GetChildren gives them, as the indices of a TPath rely on
// it.
struct TNode {
  String Kind;
  TRole Role;
  std::map<String, String> Values;
  std::vector<TNode> Children;
};
using TPath = std::vector<int>;

// The first interface that fits decides, so the order of the tests matters for an object that
// supports several.
inline TRole RoleOf(const Ref<ISerializable>& object) {
  if (Supports<IVariable>(object)) return TRole::Variable;
  if (Supports<IKWAction>(object)) return TRole::Action;
  if (Supports<IKWActionScript>(object)) return TRole::Script;
  return Supports<IKWActionOutputMonitor>(object) ? TRole::Monitor : TRole::Other;
}

/// The properties that files hold, but for those that follow from others.
inline std::vector<const TPropertyInfo*> PropertiesOf(TSerializableObject& object) {
  std::vector<const TPropertyInfo*> found;
  for (const TPropertyInfo* property : object.GetClassInfo().Properties.Sorted) {
    const TTypeKind kind = property->Type->Kind;
    static const StringView ofCondition[] = {u"Value1", u"Value2", u"Operator"};  // stored as lists
    // The parts of a condition are not marked as stored, yet they are wanted here, so their names
    // let them in.
    const bool isStored = property->IsStored || std::ranges::count(ofCondition, property->Name);
    if (!property->IsPublished || !isStored || !IsSettable(*property)) continue;
    if (property->Name.ends_with(u"StorageString")) continue;
    // Neither kind is compared as text. Lists of strings stay in, and GetValue joins their lines.
    if (kind == TTypeKind::Variant || kind == TTypeKind::Interface) continue;
    static const StringView others[] = {u"Token", u"EncryptedValue", u"EncryptedEditPassword",
                                        u"ProductVersion"};
    if (!std::ranges::count(others, property->Name)) found.push_back(property);
  }
  return found;
}

// Gives the text that Compare sees. A list that is absent counts as empty.
inline String GetValue(TSerializableObject& object, const TPropertyInfo& property) {
  if (property.Type->Kind == TTypeKind::Strings) {
    const auto lines = Supports<TStringList>(property.Getter(object).AsObject());
    return lines ? lines->GetText() : String();
  }
  // Else they have a text that follows from other properties.
  const bool isTitle = property.Name == u"Description" || property.Name == u"ActionLogTitle";
  // A title whose StoredIf says no is one that the object makes up itself; it is read as empty.
  // CheckTargets relies on this to find calls with a generated description.
  const bool isGiven = !isTitle || !property.StoredIf || property.StoredIf(object).AsBoolean();
  return isGiven ? property.GetText(object) : String();
}

inline TNode Read(const Ref<ISerializable>& object) {
  TNode node{GetSerializeName(*object), RoleOf(object)};
  const auto implementation = object->GetImplementation();
  for (const TPropertyInfo* property : PropertiesOf(*implementation)) {
    node.Values[String(property->Name)] = GetValue(*implementation, *property);
  }
  if (const auto action = Supports<IKWAction>(object)) {
    // Collapsing and breakpoints are asked of the action itself. The parentheses keep these names
    // apart from those of properties.
    node.Values[u"(collapsed)"] = action->GetNodeCollapsed() ? u"True" : u"False";
    node.Values[u"(breakpoint)"] = action->GetBreakPoint() ? u"True" : u"False";
  }
  if (const auto custom = Supports<TKWBaseUserAction>(object)) {
    for (const auto& item : *custom->GetPropertyStore()) {
      // The properties of a custom action come from its own store. The prefix keeps them from
      // overwriting a published property of the same name.
      node.Values[u"as." + item->GetName()] = item->GetAsString();
    }
  }
  if (const auto project = Supports<IKWProject>(object)) {
    node.Values[u"(password)"] = project->GetEditPassword();
  }
  // Goes down through the whole tree, so reading the project reads everything in it.
  object->GetChildren([&](const auto& child) { node.Children.push_back(Read(child)); });
  return node;
}

/// Printable.
inline String Show(StringView text) {
  String shown;
  for (const char16_t c : text) {
    // Control characters and surrogates appear as numbers: a line feed as <10>, and 0xD83D as
    // <55357>, because 0xD83D & 0xF800 is 0xD800. The limit of 200 below applies to the text after
    // this.
    shown += c < u' ' || (c & 0xF800) == 0xD800 ? Format(u"<%d>", int(c)) : String(1, c);
  }
  return u"\"" + (shown.size() > 200 ? shown.substr(0, 200) + u"..." : shown) + u"\"";
}

struct EDifference : Exception {
  using Exception::Exception;
};

inline void Compare(const TNode& expected, const TNode& found, const String& place) {
  const auto differ = [&](StringView what, StringView wanted, StringView had) {
    if (wanted == had) return;
    throw EDifference(place + u": " + String(what) + u" should be " + Show(wanted) + u", but is " +
                      Show(had));
  };
  differ(u"the kind", expected.Kind, found.Kind);
  // The names come from what was found, so the expected node needs an entry for each of them.
  // Names that it has beyond these are not compared.
  for (const auto& [name, value] : found.Values) {
    const auto known = expected.Values.find(name);
    differ(name, known == expected.Values.end() ? u"(none)" : known->second, value);
  }
  const auto kindsOf = [](const TNode& node) {
    String kinds;
    for (const TNode& child : node.Children) kinds += child.Kind + u" ";
    return kinds;
  };
  // Must come before the loop below, which takes expected children by the indices of the found
  // ones. Equal lists of kinds mean that both have equally many.
  differ(u"what is in it", kindsOf(expected), kindsOf(found));
  for (size_t i = 0; i < found.Children.size(); ++i) {
    const String kind = found.Children[i].Kind;
    Compare(expected.Children[i], found.Children[i], place + u"/" + NumberToText(i) + u" " + kind);
  }
}

// CheckVariables asks each action for all of these. "beta" and "BETA" differ only in case, and
// "Größe" has letters beyond ASCII.
constexpr StringView VariableNames[] = {u"Alpha", u"beta",  u"BETA", u"Build",
                                        u"x1",    u"Größe", u"_y"};

/// A run of a project, while that is edited.
class TRun {
 public:
  explicit TRun(const Ref<IKWApplicationInstance>& application) {
    try {
      application->ResetVariables();
    } catch (const Exception&) {
      // One whose default does not fit its type has no value.
    }
    // Set before Run, so that an early end is noticed as well. It holds the address of this
    // object, which therefore must stay where it is while the runner lives.
    FRunner.OnCompleted = [this](TProjectRunner&) { FIsOver = true; };
    FRunner.Init(New<TStepper>());
    FRunner.SetProject(application, application->GetProject());
    FRunner.Run();
  }
  /// Whether it has ended by then.
  bool Wait(int milliseconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    // Pumps at least once, even with a wait of 0. An exception does not end the wait; only
    // OnCompleted or the deadline does.
    do {
      try {
        FRunner.Pump(1);
      } catch (const Exception&) {
        // What the run has died of. It has a last word to say.
      }
    } while (!FIsOver && std::chrono::steady_clock::now() < end);
    return FIsOver;
  }
  void Stop() {
    FRunner.Stop();
    // Each action of a "Finally" may pause for hours.
    for (int i = 0; i < 300; ++i) {
      // Each round waits up to 100 ms and then ends the current action, so a run that hangs is
      // given up after 300 rounds, or about 30 seconds.
      if (Wait(100)) return;
      FRunner.TerminateAction();
    }
    throw EDifference(u"The run does not end");
  }

 private:
  TProjectRunner FRunner;
  bool FIsOver = false;
};

/// A project that the editor has open, and what must be in it.
struct TDocument {
  Ref<IKWProject> GetProject() const { return Application->GetProject(); }
  // The indices are not checked, so the path must fit the expected tree. An empty path gives the
  // project itself.
  const TNode& At(const TPath& path) const {
    const TNode* node = &Expected;
    for (const int i : path) node = &node->Children[i];
    return *node;
  }
  // Casting const away is allowed, since this overload is called on an object that is not const.
  TNode& At(const TPath& path) { return const_cast<TNode&>(std::as_const(*this).At(path)); }
  // Walks the live project as At walks the expected tree. All steps but the last must exist; a
  // last index beyond the children gives null.
  Ref<ISerializable> Find(const TPath& path) const {
    auto object = Supports<ISerializable>(GetProject());
    for (int place : path) {
      Ref<ISerializable> found;
      object->GetChildren([&](const auto& child) {
        // Counts down to the wanted child: with place 2, the third child is met at 0. After that
        // place is negative, so no later child matches.
        if (place-- == 0) found = child;
      });
      object = found;
    }
    return object;
  }
  template <class T> Ref<T> Find(const TPath& path) const { return Supports<T>(Find(path)); }
  String Describe(const TPath& path) const {
    String text = Name;
    TPath part;
    for (const int i : path) {
      part.push_back(i);
      text += u"/" + NumberToText(i) + u" " + At(part).Kind;
    }
    return text;
  }

  /// The places of all objects for which the test holds.
  template <class TTest> std::vector<TPath> FindAll(const TTest& test) const {
    std::vector<TPath> found;
    // A lambda cannot name itself, so it is handed to itself. Parents come before their children,
    // and siblings in order.
    const auto look = [&](const auto& self, const TNode& node, const TPath& path) -> void {
      if (test(node)) found.push_back(path);
      for (size_t i = 0; i < node.Children.size(); ++i) {
        TPath below = path;
        below.push_back(int(i));
        self(self, node.Children[i], below);
      }
    };
    look(look, Expected, {});
    return found;
  }
  std::vector<TPath> FindKind(StringView kind) const {
    return FindAll([&](const TNode& node) { return node.Kind == kind; });
  }
  // Changes the expected tree alone; the project must lose the same object by other means. The
  // path must not be empty. Later siblings move up by one, so paths to them or into them that were
  // found earlier no longer fit.
  void Erase(TPath path) {
    const int place = path.back();
    path.pop_back();
    auto& children = At(path).Children;
    children.erase(children.begin() + place);
  }

  void Check(const String& when = {}) const {
    // Comes first because the checks after it use paths of the expected tree in the live project,
    // which needs both to have the same shape.
    Compare(Expected, Read(Supports<ISerializable>(GetProject())), when + Name);
    CheckTargets();
    for (const TPath& path :
         FindAll([](const TNode& node) { return node.Role == TRole::Action; })) {
      CheckVariables(path);
    }
    // Any entry in the result is a failure, and the first one is told.
    const auto changed = GetProject()->ValidateProjectIDs();
    if (!changed.empty()) throw EDifference(Name + u": " + changed[0]);
  }
  void CheckTargets() const;
  void CheckVariables(const TPath& path) const;

  String Name;
  Ref<IKWApplicationInstance> Application = {};
  TNode Expected = {};
  std::shared_ptr<TRun> Run = {};
};

/// An action sees the nearest variable of a name.
inline void TDocument::CheckVariables(const TPath& path) const {
  TNameMap<String> visible;
  const auto add = [&](const TNode& node) {
    for (const TNode& child : node.Children) {
      if (child.Role != TRole::Variable) continue;
      // Called from the project inwards, so an inner variable replaces an outer one of the same
      // name, and the nearest remains.
      visible[child.Values.at(u"Name")] = child.Values.at(u"DefaultValue");
    }
  };
  const TNode* node = &Expected;
  add(*node);
  for (const int i : path) {
    node = &node->Children[i];
    // The parameters of a target lie one level deeper, in a first child "target.args" that is not
    // on the path to an action. For such a target, the children of that node are added instead of
    // its own.
    const bool hasParameters = node->Kind == u"target" && node->Children[0].Kind == u"target.args";
    add(hasParameters ? node->Children[0] : *node);
  }
  const auto action = Find<IKWAction>(path);
  for (const StringView name : VariableNames) {
    const auto known = visible.find(name);
    const String expected = known == visible.end() ? String() : known->second;
    const String found = action->GetVariableDefaultValue(name);
    // Both must agree: whether the variable is defined, and its default. An undefined one must
    // give an empty text.
    if (action->IsVariableDefined(name) == (known != visible.end()) && found == expected) continue;
    throw EDifference(Describe(path) + u" should see " + String(name) + u" as " + Show(expected) +
                      u", but sees " + Show(found));
  }
}

// The first loop also collects the names by ID, which the second needs to tell what each call
// should show.
inline void TDocument::CheckTargets() const {
  const auto targets = GetProject()->GetActionLists();
  std::map<String, String> names;
  for (const TNode& node : Expected.Children) {
    if (node.Kind != u"target") continue;
    const String id = node.Values.at(u"TargetID"), name = node.Values.at(u"Name");
    const auto found = targets->GetListByTargetID(id);
    // ID and name must lead to the same object, so of two targets that share a name, one fails
    // here.
    if (!found || found->GetListName() != name || targets->GetListByName(name) != found) {
      throw EDifference(Name + u": the target " + name + u" is not found");
    }
    names[id] = name;
  }
  for (const TPath& path : FindKind(u"action.target.execute")) {
    const auto call = Find<IKWAction>(path);
    const TNode node = Read(call);
    // A description that was given by hand says nothing about the target, so only generated ones
    // are compared.
    if (!node.Values.at(u"Description").empty()) continue;
    // An ID that belongs to no target gives an empty name here, so the call must then show nothing
    // between the brackets but the two blanks.
    const String expected = u"Run Target [ " + names[node.Values.at(u"ActionListID")] + u" ]";
    if (call->GetDescription() == expected) continue;
    throw EDifference(Name + u": " + Show(expected) + u" calls " + Show(call->GetDescription()));
  }
}

}  // namespace Lumra
