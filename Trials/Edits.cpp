// Edits two projects at random, as people do in an editor that has both open, and does the same to
// plain trees of names and values. After each edit the projects must hold what the trees say, and
// still do so when they have been saved and loaded.
#include <unistd.h>

#include <filesystem>

#include "Lumra/Base/AtExit.h"
#include "Lumra/Base/Paths.h"
#include "Lumra/Base/Streams.h"
#include "Lumra/Core/Actions/Service.h"
#include "Lumra/Core/Formats/XML/XML.h"
#include "Lumra/Core/Interfaces/FileSets.h"
#include "Lumra/Core/Interfaces/HostMethods.h"
#include "Lumra/Core/Interfaces/ProjectObjects.h"
#include "Lumra/Core/Interfaces/TargetParameters.h"
#include "Lumra/Core/Packages/CustomActionServices.h"
#include "Lumra/Core/Serialization/Complaints.h"
#include "Lumra/Core/Serialization/Copy.h"
#include "Lumra/Core/Startup.h"
#include "Lumra/Core/Utils/Files.h"
#include "Lumra/Core/Utils/IDE.h"
#include "Trials/Choices.h"
#include "Trials/EditedProject.h"

namespace Lumra {
namespace {

// Each edit is made twice, once on the library's objects and once on the tree of TNodes in
// Expected, and Edit then compares the two in both projects. A TPath serves both sides: Find leads
// to the object, At to the node. That works as long as both have the same shape, so an edit takes
// the object, the node and the description it needs before it erases or inserts anything.
class TEditor {
 public:
  // The tree starts as a reading of the new project, so what an empty project holds need not be
  // spelled out here. From then on edits change the tree by themselves.
  TEditor(const String& folder, TChoices& choices) : FFolder(folder), FChoices(choices) {
    for (TDocument& document : FDocuments) {
      document.Application = NewApplicationInstance(false);
      document.Application->NewProject();
      document.Expected = Read(Supports<ISerializable>(document.GetProject()));
    }
  }

  // The body runs before the members are destroyed, so the runs end while the documents and the
  // cut actions are still there.
  ~TEditor() { StopAll(); }

  /// Tells what it has done, if anything.
  String Edit() {
    using T = TEditor;
    // The number is a weight: the weights add up to 166, so SetValue gets 40 of 166 places and
    // ChangeCipher one. A new edit needs just a row here, since the sum is computed below. An edit
    // returns what it did, or an empty text if it did nothing.
    static const std::pair<int, String (T::*)()> edits[] = {
        {20, &T::AddAction},     {40, &T::SetValue},      {8, &T::MoveAction},
        {8, &T::CopyAction},     {4, &T::CutAction},      {4, &T::PasteAction},
        {6, &T::SetScript},      {4, &T::AddMonitor},     {2, &T::RemoveMonitor},
        {8, &T::AddVariable},    {4, &T::RenameVariable}, {3, &T::RemoveVariable},
        {4, &T::AddTarget},      {3, &T::RenameTarget},   {2, &T::MoveTarget},
        {3, &T::CopyTarget},     {3, &T::ReplaceTarget},  {3, &T::AddDependency},
        {1, &T::DropDependency}, {4, &T::CallTarget},     {4, &T::Mark},
        {4, &T::AddToFileSet},   {3, &T::ChangeSet},      {2, &T::SetGlobalScript},
        {3, &T::PassValues},     {4, &T::CopyAsText},     {2, &T::SwapTargets},
        {1, &T::ChangeCipher},   {1, &T::SetPassword},    {8, &T::Save}};
    int sum = 0;
    for (const auto& [weight, edit] : edits) sum += weight;
    // This is where the edit begins. Put, MoveTarget and CopyTarget turn FDocument to the project
    // that receives something, so afterwards it may be the other one.
    FDocument = &FDocuments[Below(2)];
    int place = Below(sum);
    // Walks through the weights until the rest fits into one. With place 25, AddAction takes 20
    // off and leaves 5, which is below 40, so SetValue is chosen. As place is less than the sum,
    // the walk ends inside the table.
    const auto* chosen = edits;
    while (place >= chosen->first) place -= (chosen++)->first;
    // The run moves on between edits and not just at the start, so that edits meet it at different
    // points.
    if (FRuns) Continue(*FDocument);
    String done;
    // Nothing is undone here, and without a text the check below is skipped. An edit must
    // therefore find its place before it changes either side.
    try {
      done = (this->*chosen->second)();
    } catch (const TNoPlace&) {
    }
    if (done.empty()) return done;
    try {
      // Both are checked, whichever was edited, since an action or target may have gone from one
      // to the other and a change may show in the project that nobody meant to touch.
      for (const TDocument& document : FDocuments) document.Check();
    } catch (const Exception& error) {
      // TryEdits adds an edit to its story after Edit has returned, so the edit that failed has to
      // be named in the message itself.
      throw EDifference(done + u"\n  " + error.GetMessage());
    }
    return done;
  }

 private:
  int Below(size_t count) { return int(FChoices.Below(uint32_t(count))); }
  template <class T> const auto& Choose(const T& list) { return FChoices.Of(list); }
  /// An edit that has none does nothing.
  struct TNoPlace {};
  // Leaves the edit by an exception when there is nothing to choose from, so that callers need not
  // test for it. Edit catches it and counts the edit as not done.
  TPath ChoosePlace(const std::vector<TPath>& places) {
    if (places.empty()) throw TNoPlace();
    return Choose(places);
  }
  String ChooseText() {
    // Chosen to strain whatever writes and splits text: blanks at either end, line ends of two
    // characters and of one, quotes and backslashes, markup, the end of a CDATA section, words
    // that look like numbers or truth values, and a character that takes two UTF-16 units.
    static const StringView texts[] = {u"",
                                       u"x",
                                       u"Some text",
                                       u" a blank before",
                                       u"one behind ",
                                       u"two\r\nlines",
                                       u"half a line\nend",
                                       u"\r\n",
                                       u"end\r\n",
                                       u"\"quoted\" and \\ back\\",
                                       u"%Name%",
                                       u"100%",
                                       u"end",
                                       u"begin",
                                       u"true",
                                       u"7",
                                       u"beginscript",
                                       u"endscript",
                                       u"Größe Ж 漢 😀",
                                       u"\ttabs around it\t",
                                       u"=",
                                       u"+",
                                       u"a = b",
                                       u"<b>&amp;</b>",
                                       u"]]>",
                                       u"'",
                                       u"\u00A0",
                                       u"//x",
                                       u"{",
                                       u"$(Name)",
                                       u"empty lines\r\n\r\n\r\nb",
                                       u">"};
    return String(Choose(texts));
  }
  String ChooseName() { return String(Choose(VariableNames)); }
  String ChooseScript() {
    // The empty script matters most: the trees hold no node for it, so choosing it takes a node
    // away. The line ends here are all of two characters, so a file gives these scripts back
    // without changing their line ends.
    static const StringView scripts[] = {u"", u"x = 1", u"if a:\r\n  b()\r\n\r\n\tc = '+'",
                                         u"// \"x\" \\ > = +", u"begin\r\nend"};
    return String(Choose(scripts));
  }
  String ChooseLanguage() {
    static const StringView languages[] = {u"JavaScript", u"VBScript", u"Python"};
    return String(Choose(languages));
  }

  // The placeholder that MoveAction leaves has the role of an action too. It is ruled out here so
  // that it is neither chosen as a parent nor counted among the children.
  static bool IsAction(const TNode& node) {
    return node.Role == TRole::Action && node.Kind != Moved;
  }
  // A root action can take in children, but it is not moved, cut, copied or marked; edits of that
  // sort pass false.
  std::vector<TPath> FindActions(bool withRoots) const {
    return FDocument->FindAll([&](const TNode& node) {
      return IsAction(node) && (withRoots || node.Kind != u"rootaction");
    });
  }
  // Without the start target, which is known by its name, the edits that rename, move or swap
  // targets leave it alone. So each project keeps at least one target, which Below(CountTargets())
  // relies on.
  std::vector<TPath> FindTargets(bool withStart) const {
    return FDocument->FindAll([&](const TNode& node) {
      return node.Kind == u"target" &&
             (withStart || !SameText(node.Values.at(u"Name"), u"Default"));
    });
  }

  /// What the library must choose by itself when it takes in a copy.
  static void Learn(TNode& expected, const TNode& found) {
    // Takes over just what the library is free to choose: the IDs, everything in target.args, and
    // a name that was put behind "Copy_of_". Where "Target1" is expected, "Copy_of_Target1" is
    // accepted but "Copy_of_Target2" is not. All else stays as expected, so that a value lost in
    // copying is still found by the check.
    for (auto& [name, value] : expected.Values) {
      const auto now = found.Values.find(name);
      if (now == found.Values.end()) continue;
      const bool isOwnName = name.ends_with(u"Name") && now->second.ends_with(value) &&
                             now->second.starts_with(u"Copy_of_");
      const bool isNew = name == u"ID" || name == u"TargetID" || expected.Kind == u"target.args";
      if (isNew || isOwnName) value = now->second;
    }
    // Children are paired by their place. If the numbers differ, the surplus is left as it is and
    // the check reports it.
    const size_t count = std::min(expected.Children.size(), found.Children.size());
    for (size_t i = 0; i < count; ++i) Learn(expected.Children[i], found.Children[i]);
  }

  // Actions.

  /// Puts an action into a random place of a random project.
  String Put(const Ref<IKWAction>& action, TNode node) {
    // From here on FDocument is the project that receives the action. A caller that still needs
    // the one it came from must have kept it, as MoveAction does.
    FDocument = &FDocuments[Below(2)];
    const TPath path = ChoosePlace(FindActions(true));
    const auto parent = FDocument->Find<IKWAction>(path);
    const String text = FDocument->Describe(path);
    if (parent == action || parent->IsUnder(*action)) {
      try {
        action->SetParent(parent);
      } catch (const Exception&) {
        return text + u", which is refused";
      }
      throw EDifference(text + u" is below itself");
    }
    action->SetParent(parent);
    // Read after SetParent, because IDs and names may change when the action comes under its new
    // parent.
    Learn(node, Read(action));
    // The count includes the action itself, which SetParent has put last. With three children,
    // place 2 leaves it there, and 0 or 1 moves it before the child that has that place now.
    const int place = Below(parent->GetChildActionCount());
    if (place < parent->GetChildActionCount() - 1) {
      parent->MoveChildBefore(*action, *parent->GetChildAction(place));
    }
    auto& children = FDocument->At(path).Children;
    // The tree has further children, such as scripts and variables, in front of the actions,
    // whereas the library counts the actions alone. So the search starts at the first node that
    // can be an action.
    auto at = std::ranges::find_if(children,
                                   [](const TNode& child) { return child.Role >= TRole::Action; });
    // Steps over as many actions as stand before the place. With a script, an action, the
    // placeholder and another action, place 2 passes both actions and ends behind the second; the
    // placeholder is passed without being counted, since the library no longer has a child there.
    for (int before = place; before > 0; ++at) before -= IsAction(*at);
    children.insert(at, node);
    return text + u" at " + NumberToText(place);
  }

  /// Lets the run go on for a while, or begins one.
  void Continue(TDocument& document) {
    // Starts a run if there is none and gives it a wait of 0, 1 or 2. When Wait returns true the
    // run is dropped, and the next edit of this project begins another.
    if (!document.Run) document.Run = std::make_shared<TRun>(document.Application);
    if (document.Run->Wait(Below(3))) document.Run = nullptr;
  }
  void Stop(TDocument& document) {
    // The document lets go of the run before it is stopped, so it holds none even if Stop throws.
    if (const auto run = std::exchange(document.Run, nullptr)) run->Stop();
  }
  /// For properties that only one kind of action has. The other project may be at work with the
  /// action, if that comes from there.
  void StopAll() {
    for (TDocument& document : FDocuments) Stop(document);
  }

  String AddAction() {
    if (FRuns) {
      // A project that runs carries out what its actions say, so while there are runs new actions
      // come from this list alone. Without runs each registered type may be taken, whatever it
      // would do.
      static const StringView kinds[] = {u"Delay",
                                         u"Action Group",
                                         u"Run Target",
                                         u"ASync Action Group",
                                         u"Try",
                                         u"Catch",
                                         u"Finally",
                                         u"If .. Then",
                                         u"Else",
                                         u"Switch",
                                         u"Case",
                                         u"Comment",
                                         u"Raise Exception"};
      const auto action = ActionService().GetActionTypeByName(Choose(kinds))->NewAction();
      const TNode node = Read(action);
      return u"add " + node.Kind + u" to " + Put(action, node);
    }
    std::vector<TActionTypeRef> types;
    for (const auto& [name, ofCategory] : ActionService().GetCategories()) {
      types.insert(types.end(), ofCategory.begin(), ofCategory.end());
    }
    const auto type = Choose(types);
    const auto action = type->NewAction();
    // The expectation is read before the action has a parent. Put then lets it learn no more than
    // IDs and names, so anything else that being added changes shows up as a difference.
    const TNode node = Read(action);
    return u"add " + type->Name + u" to " + Put(action, node);
  }

  String CutAction() {
    const TPath path = ChoosePlace(FindActions(false));
    const String text = u"cut " + FDocument->Describe(path);
    const auto action = FDocument->Find<IKWAction>(path);
    // Whether or not the action was told of its deletion, the same node is kept for it. A later
    // paste must bring back the same values either way.
    if (FChoices.OneIn(2)) action->BeforeDeletion();
    action->SetParent(nullptr);
    // The reference keeps the action alive once it has no parent, and the node beside it is what
    // it must look like when pasted. The node is copied before Erase takes it out of the tree.
    FCuts.emplace_back(action, FDocument->At(path));
    FDocument->Erase(path);
    return text;
  }
  String PasteAction() {
    if (FCuts.empty()) return {};
    // Copied out before pop_back destroys the entry. The cut that was made last is pasted first,
    // once, and perhaps into the other project.
    const auto [action, node] = FCuts.back();
    FCuts.pop_back();
    return u"paste " + node.Kind + u" into " + Put(action, node);
  }

  String MoveAction() {
    const TPath path = ChoosePlace(FindActions(false));
    TDocument& source = *FDocument;
    const String text = u"move " + source.Describe(path);
    const TNode node = source.At(path);
    // The placeholder keeps the place in the tree occupied, so the paths of the action and of its
    // siblings still lead to the right objects while Put works. It has no children, so nothing
    // below the moved action can be chosen as its new parent.
    source.At(path) = {String(Moved), TRole::Action};
    const String place = Put(source.Find<IKWAction>(path), node);
    // Looked up anew, because Put may have inserted the node in front of the placeholder in the
    // same tree, and then the old path leads elsewhere.
    const auto former = source.FindKind(Moved);
    if (place.ends_with(u"refused")) {
      source.At(former[0]) = node;
    } else {
      source.Erase(former[0]);
    }
    return text + u" to " + place;
  }

  String CopyAction() {
    if (IsLarge()) return {};
    const TPath path = ChoosePlace(FindActions(false));
    const bool withChildren = !FChoices.OneIn(5);
    const auto copy = FDocument->Find<IKWAction>(path)->CloneAction(withChildren, nullptr, true);
    TNode node = FDocument->At(path);
    // A copy without children loses the child actions alone; its scripts, variables and monitors
    // are still expected.
    if (!withChildren) std::erase_if(node.Children, IsAction);
    const String text = u"copy " + FDocument->Describe(path) + (withChildren ? u"" : u" alone");
    return text + u" to " + Put(copy, node);
  }

  /// Through the clipboard.
  String CopyAsText() {
    if (IsLarge()) return {};
    const TPath path = ChoosePlace(FindActions(false));
    TXMLWriter writer;
    writer.WriteObject(*FDocument->Find(path));
    const auto copy =
        Supports<IKWAction>(TXMLReader::Deserialize(writer.GetXMLDocument(), nullptr));
    // The text carries the ID of the action it was made from, which is still in its project, so
    // the copy needs one of its own. Put learns which it has got.
    copy->ResetID();
    TNode node = FDocument->At(path);
    // The copy has been through the file format, so the expected texts get the line ends of files,
    // and the marks, which are not part of the text, go back to off.
    TakeFromFile(node, Read(copy));
    Unmark(node);
    const String text = u"copy the text of " + FDocument->Describe(path);
    return text + u" to " + Put(copy, node);
  }
  /// What stands beside the files of a project.
  static void Unmark(TNode& node) {
    if (IsAction(node)) node.Values[u"(breakpoint)"] = node.Values[u"(collapsed)"] = u"False";
    for (TNode& child : node.Children) Unmark(child);
  }

  String Mark() {
    const TPath path = ChoosePlace(FindActions(false));
    const auto action = FDocument->Find<IKWAction>(path);
    const bool isOn = FChoices.OneIn(2), isBreakPoint = FChoices.OneIn(2);
    if (isBreakPoint) {
      // Turning off a mark that was not set is tried as well. The tree then says False as before,
      // so the library must take that without effect.
      isOn ? action->CreateBreakPoint() : action->ClearBreakPoint();
    } else {
      action->SetNodeCollapsed(isOn);
    }
    const StringView name = isBreakPoint ? u"(breakpoint)" : u"(collapsed)";
    FDocument->At(path).Values[String(name)] = isOn ? u"True" : u"False";
    return FDocument->Describe(path) + u" " + String(name) + (isOn ? u" on" : u" off");
  }

  String SetScript() {
    const TPath path = ChoosePlace(FDocument->FindAll([&](const TNode& node) {
      return IsAction(node) && node.Kind != u"rootaction" && node.Kind != u"action.comment";
    }));
    const auto action = FDocument->Find<IKWAction>(path);
    // The place is drawn below the number of scripts, so an action chosen above must have at least
    // one. That is why root actions and comments are left out.
    const int place = Below(action->GetScriptCount());
    const auto script = action->GetScript(place);
    const String text = ChooseScript(), language = ChooseLanguage();
    script->SetScript(text);
    script->SetScriptLanguage(language);
    TNode node = Read(script);
    // The text and language come from what was passed in and not from what the library says it
    // stored. Otherwise a script that it had altered would be expected in its altered form.
    node.Values[u"Script"] = text;
    node.Values[u"ScriptLanguage"] = language;

    auto& children = FDocument->At(path).Children;
    // The tree has nodes just for scripts with text, so a node's position is not the number of its
    // script. The name links the two. If scripts 0 and 2 have text and 1 gets some, its node
    // belongs between theirs. A child with no matching name gives -1.
    const auto placeOf = [&](const TNode& child) {
      for (int i = 0; i < action->GetScriptCount(); ++i) {
        if (action->GetScript(i)->GetName() == child.Values.at(u"Name")) return i;
      }
      return -1;
    };
    // The old node goes first, whatever the new text is. An empty text then leaves no node behind,
    // and any other text gets a fresh one.
    std::erase_if(children, [&](const TNode& child) {
      return child.Role == TRole::Script && placeOf(child) == place;
    });
    // The next node is a script with a higher number or, if there is none, the first child whose
    // role comes after scripts. Without either the node goes to the end.
    const auto next = std::ranges::find_if(children, [&](const TNode& child) {
      return child.Role > TRole::Script || (child.Role == TRole::Script && placeOf(child) > place);
    });
    if (!text.empty()) children.insert(next, node);
    return Format(u"script %s of %s: %s", script->GetName(), FDocument->Describe(path), Show(text));
  }

  String AddMonitor() {
    const TPath path = ChoosePlace(FindActions(false));
    const auto action = FDocument->Find<IKWAction>(path);
    const auto monitor = NewObject<IKWActionOutputMonitor>(u"action.outputmonitor");
    auto monitors = action->GetOutputMonitors();
    monitors.push_back(monitor);
    action->SetOutputMonitors(monitors);
    auto& children = FDocument->At(path).Children;
    // The node goes before the first child of role Other, or to the end if there is none.
    const auto next = std::ranges::find(children, TRole::Other, &TNode::Role);
    children.insert(next, Read(Supports<ISerializable>(monitor)));
    return u"add a monitor to " + FDocument->Describe(path);
  }
  String RemoveMonitor() {
    const TPath path = ChoosePlace(FDocument->FindKind(u"action.outputmonitor"));
    const auto monitor = FDocument->Find(path);
    const auto action = FDocument->Find<IKWAction>(TPath(path.begin(), path.end() - 1));
    auto monitors = action->GetOutputMonitors();
    // Compares the objects themselves, so a second monitor with the same values stays.
    std::erase_if(monitors, [&](const auto& other) { return other == monitor; });
    action->SetOutputMonitors(monitors);
    const String text = FDocument->Describe(path);
    FDocument->Erase(path);
    return u"remove " + text;
  }
  template <class T> static Ref<T> NewObject(StringView kind) {
    return Supports<T>(TSerializationRegistry::FindClass(kind)->New());
  }

  // Variables.

  Ref<IVariableNameSpace> GetVariables(const TPath& path) const {
    // An empty path stands for the project. A target is tried before an action because its
    // parameters are reached in another way; Find gives null for what is no target, and the last
    // line then takes the path as that of an action.
    if (path.empty()) return FDocument->Application->GetVariableNameSpace();
    if (const auto target = FDocument->Find<ITarget>(path)) return target->GetParameters();
    return FDocument->Find<IKWAction>(path)->GetVariableNameSpace();
  }
  // Sorts the first unbroken row of variables by name and leaves the children around it where they
  // are. A new variable must therefore be inserted next to the others, or it would not be sorted
  // in.
  static void Sort(TNode& node) {
    const auto isVariable = [](const TNode& child) { return child.Role == TRole::Variable; };
    const auto first = std::ranges::find_if(node.Children, isVariable);
    const auto end = std::find_if_not(first, node.Children.end(), isVariable);
    std::sort(first, end, [](const TNode& a, const TNode& b) {
      return CompareText(a.Values.at(u"Name"), b.Values.at(u"Name")) < 0;
    });
  }

  String AddVariable() {
    const TPath path = ChoosePlace(FDocument->FindAll([&](const TNode& node) {
      return node.Kind == u"project" || node.Kind == u"target" || node.Kind == u"action.group";
    }));
    const auto variables = GetVariables(path);
    const String name = ChooseName(), value = ChooseText();
    Ref<IVariable> variable;
    // The parameters of a target are added through their own interface; other variables go by a
    // description that holds both name and default value.
    if (const auto parameters = Supports<ITargetParametersCollection>(variables)) {
      variable = parameters->AddNewParameter(name);
      variable->SetDefaultValue(value);
    } else {
      variable = variables->AddVariable({.Name = name, .DefaultValue = value});
    }
    TNode node = Read(Supports<ISerializable>(variable));
    node.Values[u"Name"] = name;
    node.Values[u"DefaultValue"] = value;
    TNode* parent = &FDocument->At(path);
    if (parent->Kind == u"target") {
      // The parameters of a target stand in a container that is its first child, and that exists
      // only while there are any. For the first parameter it is made by reading the collection,
      // which already has the new one in it. So its children are cleared, and the parameter is
      // added below like any other.
      if (parent->Children[0].Kind != u"target.args") {
        TNode container = Read(Supports<ISerializable>(variables));
        container.Children.clear();
        parent->Children.insert(parent->Children.begin(), container);
      }
      // Taken after the insertion, which may have moved the children in memory.
      parent = &parent->Children[0];
    }
    // Adding a name that is already there replaces the variable. The list then holds one node of
    // that name and not two.
    std::erase_if(parent->Children, [&](const TNode& child) {
      return child.Role == TRole::Variable && SameText(child.Values.at(u"Name"), name);
    });
    // In a project the variables follow the targets, elsewhere they come first. The node is put at
    // the start of that row, and Sort finds its place in it.
    const auto next = std::ranges::find_if(parent->Children, [&](const TNode& child) {
      return parent->Kind == u"project" ? child.Kind != u"target" : true;
    });
    parent->Children.insert(next, node);
    Sort(*parent);
    return u"add variable " + name + u" = " + Show(value) + u" to " + FDocument->Describe(path);
  }
  std::vector<TPath> FindVariables() const {
    return FDocument->FindAll([](const TNode& node) { return node.Role == TRole::Variable; });
  }
  String RenameVariable() {
    const TPath path = ChoosePlace(FindVariables());
    const auto variable = FDocument->Find<IVariable>(path);
    const String name = ChooseName(),
                 text = u"rename " + FDocument->Describe(path) + u" to " + name;
    TNode& parent = FDocument->At(TPath(path.begin(), path.end() - 1));
    TNode& node = FDocument->At(path);
    // Decided from the tree before the library is asked. The variable itself is left out, so
    // giving it the name it already has must be allowed.
    const bool isTaken = std::ranges::any_of(parent.Children, [&](const TNode& child) {
      return &child != &node && child.Role == TRole::Variable &&
             SameText(child.Values.at(u"Name"), name);
    });
    // Both ways count as a difference: a taken name that is accepted and a free one that is
    // refused.
    if (IsRefused([&] { variable->SetName(name); }) != isTaken) {
      throw EDifference(text + (isTaken ? u" is not refused" : u" is refused"));
    }
    if (isTaken) return text + u", which is refused";
    node.Values[u"Name"] = name;
    Sort(parent);
    return text;
  }
  template <class TCall> static bool IsRefused(const TCall& call) {
    try {
      call();
      return false;
    } catch (const Exception&) {
      return true;
    }
  }
  String RemoveVariable() {
    TPath path = ChoosePlace(FindVariables());
    const String text = u"remove " + FDocument->Describe(path);
    // Copied, since Erase destroys the node that holds it and the library is asked to remove the
    // variable by name afterwards.
    const String name = FDocument->At(path).Values[u"Name"];
    FDocument->Erase(path);
    path.pop_back();
    // A variable of a project or group has its owner right above it. A parameter has the container
    // between: from 0, 0, 1 the path goes up to 0, 0 for the container and then to 0 for the
    // target. A container that has become empty leaves the tree too.
    if (FDocument->At(path).Kind != u"target.args") {
      GetVariables(path)->RemoveVariable(name);
      return text;
    }
    if (FDocument->At(path).Children.empty()) FDocument->Erase(path);
    path.pop_back();
    GetVariables(path)->RemoveVariable(name);
    return text;
  }

  /// Copies that hold copies grow fast.
  bool IsLarge() const {
    // Callers ask this before they turn to the project that receives the copy, so it is the size
    // of the one copied from that counts.
    return FDocument->FindAll([](const TNode&) { return true; }).size() > 150;
  }

  // Targets.

  Ref<ITargetCollection> GetTargets() const { return FDocument->GetProject()->GetActionLists(); }
  static String ChooseTargetName(TEditor& editor) {
    // Just five names, Target0 to Target4, so that names already taken come up often and the
    // refusals are tried too.
    return u"Target" + NumberToText(editor.Below(5));
  }
  // A target that is being renamed is passed as the exception, so its own name does not count as
  // taken.
  bool HasTarget(StringView name, const TNode* except = nullptr) const {
    return std::ranges::any_of(FDocument->Expected.Children, [&](const TNode& node) {
      return node.Kind == u"target" && &node != except && SameText(node.Values.at(u"Name"), name);
    });
  }
  void InsertTarget(const TNode& node, int place) {
    auto& children = FDocument->Expected.Children;
    // The targets are the first children of a project, so the number of a target in the library is
    // also its place in the tree. ReplaceTarget and SwapTargets rely on this as well.
    children.insert(children.begin() + place, node);
  }
  int CountTargets() const { return int(FindTargets(true).size()); }

  String AddTarget() {
    const String name = ChooseTargetName(*this), text = FDocument->Name + u": add target " + name;
    if (HasTarget(name)) {
      if (IsRefused([&] { GetTargets()->AddNewActionList(name); }))
        return text + u", which is refused";
      throw EDifference(text + u" is not refused");
    }
    TNode node = Read(GetTargets()->AddNewActionList(name));
    node.Values[u"Name"] = name;
    // The tree does not have the new target yet, so the count is the place behind the last one,
    // where the library has added it.
    InsertTarget(node, CountTargets());
    return text;
  }
  String RenameTarget() {
    const TPath path = ChoosePlace(FindTargets(false));
    TNode& node = FDocument->At(path);
    const String name = ChooseTargetName(*this);
    const String text = u"rename " + FDocument->Describe(path) + u" to " + name;
    const auto target = FDocument->Find<ITarget>(path);
    const bool isTaken = HasTarget(name, &node);
    if (IsRefused([&] { target->SetListName(name); }) != isTaken) {
      throw EDifference(text + (isTaken ? u" is not refused" : u" is refused"));
    }
    if (!isTaken) node.Values[u"Name"] = name;
    return text + (isTaken ? u", which is refused" : u"");
  }
  String MoveTarget() {
    const TPath path = ChoosePlace(FindTargets(false));
    String text = u"move " + FDocument->Describe(path);
    const auto target = FDocument->Find<ITarget>(path);
    TNode node = FDocument->At(path);
    GetTargets()->RemoveActionList(*target);
    FDocument->Erase(path);
    // One time in three the target is dropped for good, already gone from both sides. Otherwise
    // the reference held here keeps it alive until it is inserted again.
    if (FChoices.OneIn(3)) return text + u" away";
    FDocument = &FDocuments[Below(2)];
    // Gives 1 up to the number of targets there, the last of which means the end. With three
    // targets that is 1, 2 or 3; place 0 is left to the target that has it.
    const int place = 1 + Below(CountTargets());
    GetTargets()->Insert(target, place);
    // Read after the insertion, when the library has settled on another name if the target's own
    // was taken there.
    Learn(node, Read(target));
    InsertTarget(node, place);
    return text + u" to " + FDocument->Name + u" at " + NumberToText(place);
  }
  String CopyTarget() {
    if (IsLarge()) return {};
    const TPath path = ChoosePlace(FindTargets(true));
    String text = u"copy " + FDocument->Describe(path);
    const auto target = FDocument->Find<ITarget>(path);
    TNode node = FDocument->At(path);
    // Turned to the receiver before cloning, because Clone is given the project and the variables
    // the copy is to live with. The target and its node were taken from the other one above.
    FDocument = &FDocuments[Below(2)];
    const auto copy = target->Clone(Supports<ISerializable>(FDocument->GetProject()),
                                    FDocument->Application->GetVariableNameSpace());
    GetTargets()->Add(copy);
    Learn(node, Read(copy));
    InsertTarget(node, CountTargets());
    return text + u" to " + FDocument->Name;
  }
  /// As an editor does that keeps copies to undo what comes.
  String ReplaceTarget() {
    const TPath path = ChoosePlace(FindTargets(true));
    const auto target = FDocument->Find<ITarget>(path);
    // The copy is made first, and then the original is emptied. If the two shared any actions, the
    // copy would lose them here. The tree is left as it is, so the copy must have the same values,
    // IDs included, and the same place.
    const auto copy = Supports<ITarget>(CopyLMXMLObject(*target, nullptr));
    target->GetRootAction()->RemoveChildren();
    GetTargets()->RemoveActionList(*target);
    GetTargets()->Insert(copy, path[0]);
    return u"undo a change of " + FDocument->Describe(path);
  }
  String ChooseTarget() {
    return FDocument->At(ChoosePlace(FindTargets(true))).Values[u"TargetID"];
  }
  String AddDependency() {
    const TPath path = ChoosePlace(FindTargets(true));
    // May be the target itself or one it already depends on. The node is added without a look at
    // the others, so doubles are expected to be kept.
    const String id = ChooseTarget();
    const bool isEnabled = FChoices.OneIn(2), resetsChain = FChoices.OneIn(2);
    const auto dependencies = FDocument->Find<ITarget>(path)->GetDependencies();
    dependencies->Add(id, nullptr, isEnabled, resetsChain);
    const auto added = dependencies->GetItem(dependencies->GetCount() - 1);
    TNode node = Read(Supports<ISerializable>(added));
    node.Values[u"TargetID"] = id;
    node.Values[u"Enabled"] = isEnabled ? u"True" : u"False";
    node.Values[u"ResetDependencyChain"] = resetsChain ? u"True" : u"False";
    auto& children = FDocument->At(path).Children;
    // The dependencies have a container as well, here the last child, which is there from the
    // first dependency on. It is read from a list that already has the new one, so it is emptied
    // before the node is added.
    if (children.back().Kind != u"target.dependencies") {
      children.push_back(Read(Supports<ISerializable>(dependencies)));
      children.back().Children.clear();
    }
    children.back().Children.push_back(node);
    return u"add a dependency to " + FDocument->Describe(path);
  }
  String DropDependency() {
    TPath path = ChoosePlace(FDocument->FindKind(u"target.dependency"));
    const String text = u"remove " + FDocument->Describe(path);
    const auto dependency = FDocument->Find<ITargetDependency>(path);
    FDocument->Erase(path);
    path.pop_back();
    // The container goes with its last dependency. The path then leads up once more, from the
    // container to the target, which is asked to delete the object found above.
    if (FDocument->At(path).Children.empty()) FDocument->Erase(path);
    path.pop_back();
    FDocument->Find<ITarget>(path)->GetDependencies()->Delete(*dependency);
    return text;
  }
  String SwapTargets() {
    const auto paths = FindTargets(false);
    if (paths.size() < 2) return {};
    // Both may be the same target, and then the swap must change nothing.
    const int a = Choose(paths)[0], b = Choose(paths)[0];
    GetTargets()->Swap(a, b);
    auto& children = FDocument->Expected.Children;
    std::swap(children[a], children[b]);
    return FDocument->Name + Format(u": swap the targets %d and %d", a, b);
  }
  String PassValues() {
    const TPath path = ChoosePlace(FDocument->FindAll([](const TNode& node) {
      return node.Kind == u"action.target.execute" || node.Kind == u"action.project.include";
    }));
    const bool isTarget = FDocument->At(path).Kind == u"action.target.execute";
    const StringView kinds[] = {isTarget ? u"target.argvalues" : u"projectparametercollection",
                                isTarget ? u"target.argvalue" : u"projectparameter"};
    const String names[] = {isTarget ? u"VariableName" : u"Name", isTarget ? u"Value" : u"StrValue",
                            isTarget ? u"OutVariableName" : u"OutOutVariableName"};
    TNode list{String(kinds[0]), TRole::Other};
    auto& children = FDocument->At(path).Children;
    std::vector<TNode> former;
    // An earlier list is the last child. It is taken off here and put back at the end if there is
    // still something to show.
    if (!children.empty() && children.back().Kind == list.Kind) {
      former = children.back().Children;
      children.pop_back();
    }
    // Passing values to a target starts a new list, whereas an included project keeps the earlier
    // ones. If Alpha was set before and now beta alone, the target has beta, the project Alpha and
    // beta.
    if (!isTarget) list.Children = former;  // that one forgets none
    String lines;
    for (const String name : {u"Alpha", u"beta"}) {
      if (FChoices.OneIn(2)) continue;
      static const StringView values[] = {u"x", u"two words", u"%Build%", u"a=b", u"\"q\""};
      const String value(Choose(values));
      // One line for each name. The value "a=b" gives "Alpha=a=b" and is expected back whole, so
      // the first sign must be the one that separates.
      lines += name + u"=" + value + String(LineBreak);
      const auto hasName = [&](const TNode& child) { return child.Values.at(names[0]) == name; };
      TNode node{String(kinds[1]), TRole::Other, {{names[0], name}, {names[2], {}}}};
      const auto known = std::ranges::find_if(former, hasName);
      // A name that was there before keeps its other values, such as the variable for the way out,
      // and gets just the new value.
      if (known != former.end()) node = *known;
      node.Values[names[1]] = value;
      const auto place = std::ranges::find_if(list.Children, hasName);
      place == list.Children.end() ? list.Children.push_back(node) : void(*place = node);
    }
    SetProperty(*FDocument->Find(path), u"Parameters", lines);
    // An empty list leaves no node for a target, but it does for an included project.
    if (!isTarget || !list.Children.empty()) children.push_back(list);
    return FDocument->Describe(path) + u" gets " + Show(lines);
  }
  String CallTarget() {
    const TPath path = ChoosePlace(FDocument->FindKind(u"action.target.execute"));
    const String id = ChooseTarget();
    SetProperty(*FDocument->Find(path), u"ActionListID", id);
    FDocument->At(path).Values[u"ActionListID"] = id;
    return FDocument->Describe(path) + u" calls " + id;
  }

  // Sets.

  String AddToFileSet() {
    const TPath path = ChoosePlace(FDocument->FindAll([](const TNode& node) {
      return node.Kind == u"fileset.patternlist" || node.Kind == u"fileset.filterlist";
    }));
    Ref<ISerializable> added;
    // A pattern list makes its own patterns. If the path leads to no such list, it is one of
    // filters, which takes in a filter made beforehand.
    if (const auto patterns = FDocument->Find<IKWFileSetPatternList>(path)) {
      added = Supports<ISerializable>(patterns->AddFileSetPattern());
    } else {
      static const StringView kinds[] = {u"contains", u"pathcontains", u"attribs", u"date",
                                         u"size"};
      const auto filter = NewObject<IKWFileSetFilter>(u"fileset.filter." + String(Choose(kinds)));
      FDocument->Find<IKWFileSetFilterList>(path)->AddFileSetFilter(filter);
      added = Supports<ISerializable>(filter);
    }
    FDocument->At(path).Children.push_back(Read(added));
    return u"add " + GetSerializeName(*added) + u" to " + FDocument->Describe(path);
  }
  /// Gives an action that defines a set of properties one of another kind.
  String ChangeSet() {
    const TPath path = ChoosePlace(FDocument->FindKind(u"action.propertyset.define"));
    static const StringView kinds[] = {u"win32.numbers", u"win32.info", u"dotnet.numbers",
                                       u"dotnet.info"};
    const auto set = NewObject<ISerializable>(u"propertyset." + String(Choose(kinds)));
    TNode node = Read(set);
    auto& children = FDocument->At(path).Children;
    // The action gives its name to the set it defines, so the new one is expected to have the name
    // of the former. AddChildObject must replace that set, not stand the new one beside it.
    node.Values[u"Name"] = children.back().Values[u"Name"];
    children.back() = node;
    FDocument->Find(path)->AddChildObject(set);
    return u"put " + node.Kind + u" into " + FDocument->Describe(path);
  }

  // The project.

  String SetGlobalScript() {
    const String text = ChooseScript(), language = ChooseLanguage();
    const auto project = FDocument->GetProject();
    const auto script = project->GetProjectGlobalScript(language);
    script->SetScript(text);
    TNode node = Read(Supports<ISerializable>(script));
    node.Values = {{u"Script", text}, {u"ScriptLanguage", language}};
    auto& children = FDocument->Expected.Children;
    // Finds the number of a script by its language, as the library keeps one for each. The loop
    // ends at -1 for a child that is no global script.
    const auto placeOf = [&](const TNode& child) {
      int place = project->GetProjectGlobalScriptCount() - 1;
      for (; place >= 0; --place) {
        const auto other = project->GetProjectGlobalScript(place)->GetScriptLanguage();
        if (child.Kind == node.Kind && other == child.Values.at(u"ScriptLanguage")) break;
      }
      return place;
    };
    const int place = placeOf(node);
    // Needs the place of the script just set to be 0 or more, since children of other kinds give
    // -1 and would be erased along with it.
    std::erase_if(children, [&](const TNode& child) { return placeOf(child) == place; });
    const auto next =
        std::ranges::find_if(children, [&](const TNode& child) { return placeOf(child) > place; });
    if (!text.empty()) children.insert(next, node);
    return FDocument->Name + u": script in " + language + u": " + Show(text);
  }
  String ChangeCipher() {
    const bool isNew = FChoices.OneIn(2);
    FDocument->GetProject()->SetCryptoAlgorithm(isNew ? TCryptoAlgorithm::AES256
                                                      : TCryptoAlgorithm::Blowfish);
    FDocument->Expected.Values[u"CryptoLevel"] = isNew ? u"1" : u"0";
    return FDocument->Name + (isNew ? u": AES256" : u": Blowfish");
  }

  String SetPassword() {
    const String password = ChooseText();
    FDocument->GetProject()->SetEditPassword(password);
    // Kept in the tree under a name in brackets, as it is no property. Save looks at it to know
    // whether two archives can be compared.
    FDocument->Expected.Values[u"(password)"] = password;
    return FDocument->Name + u": the password " + Show(password);
  }

  // Values.

  String ChooseValue(const TTypeInfo& type) {
    switch (type.Kind) {
      case TTypeKind::Integer: {
        // The ends of the range and a few common numbers, all brought into the range: for a type
        // that goes from 0 to 255, 1000 becomes 255.
        const int64_t values[] = {type.Minimum, type.Maximum, 0, 1, 7, 1000};
        return NumberToText(std::clamp(Choose(values), type.Minimum, type.Maximum));
      }
      case TTypeKind::Float:
        return FChoices.OneIn(2) ? u"0" : u"2.5";
      case TTypeKind::Boolean:
        return FChoices.OneIn(2) ? u"True" : u"False";
      case TTypeKind::Enumeration:
        return Choose(*type.ValueNames);
      case TTypeKind::Set:
        return FChoices.OneIn(2) ? u"[]" : u"[" + Choose(*type.ValueNames) + u"]";
      case TTypeKind::Character:
        return u"x";
      default:
        return ChooseText();
    }
  }
  /// What a property makes of a value.
  static String Expect(const TPropertyInfo& property, const String& value) {
    // A property that holds lines gives its text back as a list of strings would, so the expected
    // text takes the same way.
    if (property.Type->Kind == TTypeKind::Strings) {
      const auto lines = New<TStringList>();
      lines->SetText(value);
      return lines->GetText();
    }
    constexpr int64_t LongestPause = 18'000'000, FewestThreads = 2;
    // The two limits are applied to what was drawn: as MaxThreads 1 becomes 2 and 7 stays, and a
    // PauseInterval above 18000000 becomes just that. Text that is no number counts as 0.
    const int64_t number = TextToNumber<int64_t>(value).value_or(0);
    if (property.Name == u"PauseInterval") return NumberToText(std::min(number, LongestPause));
    if (property.Name == u"MaxThreads") return NumberToText(std::max(number, FewestThreads));
    return value;
  }

  /// Sets a property that a package has given an action.
  String SetCustomValue(const TPath& path) {
    const auto action = FDocument->Find<TKWBaseUserAction>(path);
    const auto store = action->GetPropertyStore();
    // Needs an action with at least one such property. Those of the trial package have eight each.
    const auto item = store->GetItem(Below(store->GetCount()));
    using enum TKWUserActionPropertyType;
    String value = ChooseText();
    switch (item->GetPropertyType()) {
      case ptInteger:
        value = ChooseValue(TypeInfo<int64_t>());
        break;
      case ptBoolean:
        value = ChooseValue(TypeInfo<bool>());
        break;
      case ptDouble:
        value = ChooseValue(TypeInfo<double>());
        break;
      case ptDateTime:
        value = u"2024-02-29 23:59:58";
        break;
      default:
        break;
    }
    // Who writes a few letters into a file may mean them as they are, and so the system takes no
    // short secret with line ends in it for one.
    if (item->IsSecret()) value = FChoices.OneIn(2) ? u"hunter2\r\n" : u"%Name%";
    SetProperty(*action, item->GetName(), value);
    // Written down as it was given, without Expect, so until the project is saved the property
    // must return the very same text.
    FDocument->At(path).Values[u"as." + item->GetName()] = value;
    return Format(u"set as.%s of %s to %s", item->GetName(), FDocument->Describe(path),
                  Show(value));
  }

  String SetValue() {
    const TPath path = ChoosePlace(FDocument->FindAll([](const TNode&) { return true; }));
    TNode& node = FDocument->At(path);
    // Trial actions mostly get one of the properties their package defines, as these would come up
    // seldom among all the others.
    if (node.Kind.starts_with(u"trial.") && !FChoices.OneIn(3)) return SetCustomValue(path);
    const auto object = FDocument->Find(path)->GetImplementation();
    const auto properties = PropertiesOf(*object);
    // The scripts have edits of their own, which also take care that an empty one has no node.
    const bool isScript = node.Role == TRole::Script || node.Kind == u"project.globalscript";
    if (properties.empty() || isScript) return {};
    const TPropertyInfo& property = *Choose(properties);
    // Most have edits of their own. The others decide on further properties when an action is
    // loaded or copied.
    static const StringView others[] = {u"ID",           u"TargetID",      u"ProjectID",
                                        u"CryptoLevel",  u"VariableScope", u"Name",
                                        u"TemplateFile", u"ActionTypeID",  u"CustomActionName"};
    if (std::ranges::count(others, property.Name)) return {};
    if (const auto action = Supports<IKWAction>(object)) {
      const auto isSame = [&](const String& name) { return SameText(name, property.Name); };
      if (std::ranges::any_of(action->GetHiddenProperties(), isSame)) return {};
    }
    String value = ChooseValue(*property.Type);
    if (property.Name == u"Attribs") value = FChoices.OneIn(2) ? u"R..a" : u"....";
    // One that is the same as the description counts as none.
    if (property.Name == u"ActionLogTitle" && !value.empty()) value = u"Title " + value;
    const String text =
        Format(u"set %s of %s to %s", property.Name, FDocument->Describe(path), Show(value));
    // A property that TKWAction does not know belongs to this kind of action. Both runs are
    // stopped before one is set, except for actions that run a target.
    const bool isOwn = IsAction(node) && !ClassInfoOf<TKWAction>().Properties.Find(property.Name);
    if (isOwn && node.Kind != u"action.target.execute") StopAll();
    SetProperty(*object, property.Name, value);
    String& expected = node.Values[String(property.Name)];
    // The numbers of files follow those of the assembly.
    const auto link = node.Values.find(u"LinkFileVersion");
    // Such a property has a twin whose name begins with "File". While the link is on, as the tree
    // has it before this edit, the twin follows the value.
    const auto linked = node.Values.find(u"File" + String(property.Name));
    if (link != node.Values.end() && link->second == u"True" && linked != node.Values.end()) {
      linked->second = value;
    }
    // The name of an action that defines something is shared with its last child, the thing
    // defined. An empty name is not taken, so the tree then stays as it was.
    const bool isName = node.Kind.ends_with(u".define") && property.Name.ends_with(u"Name") &&
                        !node.Children.empty();
    if (!isName) {
      expected = Expect(property, value);
    } else if (!value.empty()) {
      expected = value;
      // Must come before the next line: Learn may put "Copy_of_" before the name, and as expected
      // refers to that same value, the child gets the name that was really chosen.
      Learn(node, Read(object));
      node.Children.back().Values[u"Name"] = expected;
    }
    if (node.Kind == u"target.arg") FillDefault(path);
    return text;
  }

  /// As the next run would: a parameter that is no text has always a value.
  void FillDefault(const TPath& path) {
    // Fills the value in on both sides at once, so that a run which does the same later makes no
    // difference to the tree. An empty paBoolean becomes "false", any other type but paString "0".
    auto& values = FDocument->At(path).Values;
    const String type = values.at(u"ParamType");
    String& text = values.at(u"DefaultValue");
    if (type == u"paString" || !text.empty()) return;
    text = type == u"paBoolean" ? u"false" : u"0";
    FDocument->Find<IVariable>(path)->SetDefaultValue(text);
  }

  // Files.

  /// Files know no other line ends than these two characters.
  static String WithWholeLineEnds(const String& text) {
    String whole;
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] != u'\r' && text[i] != u'\n') {
        whole += text[i];
        continue;
      }
      // Steps over the second character of a whole line end, so that it counts once. A single one
      // of either kind becomes a whole line end: "half a line\nend" gets both characters, while
      // "two\r\nlines" stays as it is.
      i += text.substr(i, 2) == LineBreak;
      whole += LineBreak;
    }
    return whole;
  }
  /// Whether that has changed a value. What is encrypted stays as it was.
  static bool TakeFromFile(TNode& node, const TNode& found) {
    bool hasChanged = false;
    for (auto& [name, value] : node.Values) {
      // A value that came back unchanged is left alone, single line ends and all. One that differs
      // is set to its own text with whole line ends and not to what was found, so any other change
      // is still reported by the check.
      const auto now = found.Values.find(name);
      if (now == found.Values.end() || now->second == value) continue;
      String whole = WithWholeLineEnds(value);
      // The text format ends each line of a script.
      if (node.Kind == u"project.globalscript" && now->second == whole + String(LineBreak))
        whole += LineBreak;
      hasChanged |= whole != value;
      value = whole;
    }
    const size_t count = std::min(node.Children.size(), found.Children.size());
    for (size_t i = 0; i < count; ++i) {
      // This operator evaluates its right side every time, so the other children are still visited
      // after one has changed.
      hasChanged |= TakeFromFile(node.Children[i], found.Children[i]);
    }
    return hasChanged;
  }

  String Save() {
    static const StringView extensions[] = {u"kwp8", u"kwx8", u"kwz8"};
    const String extension(Choose(extensions));
    const auto path = [&](StringView name) {
      return FFolder + u"/" + String(name) + u"." + extension;
    };
    const auto read = [&](StringView name) {
      return TFileStream(path(name), TFileMode::Read).ReadToEnd();
    };
    const String name = u"a" + FDocument->Name;
    // The run must be over before the project is saved, and before its application is perhaps
    // replaced or loaded anew below.
    Stop(*FDocument);
    FDocument->Application->SaveProject(path(name), true);
    FDocument->Application->SaveProject(path(u"b"), false);
    // Kept in memory, since these bytes are compared twice: with the second file now, and with the
    // one that is written over it after loading.
    const std::string bytes = read(name);
    // Two archives with a password always differ.
    const bool isSecret =
        extension == u"kwz8" && !FDocument->Expected.Values[u"(password)"].empty();
    if (bytes != read(u"b") && !isSecret) {
      throw EDifference(u"Saved twice as " + extension + u", the files differ");
    }
    // Half the time a new application loads the file, so that nothing left in the old one can make
    // up for what the file lacks. Otherwise the file is loaded over the project that is still
    // there.
    if (FChoices.OneIn(2)) FDocument->Application = NewApplicationInstance(false);
    FDocument->Application->LoadProject(path(name), TProjectLogMode::DontLoad);
    // The only change the tree accepts from the file is that of line ends. Where one was changed,
    // the next file may rightly differ from the first, so the comparison below is left out.
    const bool hasChanged =
        TakeFromFile(FDocument->Expected, Read(Supports<ISerializable>(FDocument->GetProject())));
    FDocument->Check(u"after loading " + extension + u": ");
    FDocument->Application->SaveProject(path(u"b"), false);
    if (bytes != read(u"b") && !hasChanged && !isSecret) {
      throw EDifference(u"Saved after loading " + extension + u", the files differ");
    }
    return u"save and load " + FDocument->Name + u" as " + extension;
  }

  /// In the place of an action that is on its way.
  static constexpr StringView Moved = u"(moved)";

  const String FFolder;
  TChoices& FChoices;
  /// Whether the projects run meanwhile.
  const bool FRuns = FChoices.OneIn(2);
  TDocument FDocuments[2] = {{u"A"}, {u"B"}};
  TDocument* FDocument = nullptr;  // that of the edit
  // An action that was cut stays here with the node it must match, even if its project is saved,
  // loaded or given a new application before the paste.
  std::vector<std::pair<Ref<IKWAction>, TNode>> FCuts;
};

/// With an action of each base type, and a property of each type.
void LoadPackage() {
  std::string text = R"(<kwactionpackage name="Trial" kwversion="80">)";
  // Every action gets this same set, so each type of property is tried with each base type. One of
  // them is encrypted, and one has a default value.
  const std::string properties = R"(<properties>
    <property name="Text" type="string"/><property name="Key" type="string" encrypted="true"/>
    <property name="Given" type="string"><defaultvalue><![CDATA[given]]></defaultvalue></property>
    <property name="Lines" type="strings"/><property name="Count" type="integer"/>
    <property name="Flag" type="boolean"/><property name="Ratio" type="double"/>
    <property name="Date" type="datetime"/></properties>)";
  const char* types[] = {"Standard Action", "Decision Action", "Iterator Action",
                         "Execute Program Action"};
  for (int i = 0; i < 4; ++i) {
    const std::string number = std::to_string(i);
    // The number makes the name, the ID and the serialized kind of each action its own. SetValue
    // knows these actions by the "trial." that the kind begins with.
    text += "<action name=\"Trial " + number + "\" id=\"{5E000000-0000-0000-0000-00000000000" +
            number + "}\" serialize-as=\"trial.action" + number + "\" type=\"Script\" base=\"" +
            types[i] + "\" language=\"JavaScript\" category=\"Trial\">" + properties + "</action>";
  }
  // The process number is part of the name, so that trials which run side by side do not write to
  // each other's file.
  const String file = u"/tmp/Edits." + NumberToText(getpid()) + u".kwap";
  ReplaceFile(file, text + "</kwactionpackage>");
  auto& services = TCoreCustomActions::Services();
  services.SetPackageErrorCallback(
      [](auto, const String&, const String& error) { throw Exception(error); });
  services.LoadPackages({}, false, file + u";", false);
  std::filesystem::remove(ToUtf8(file));
}

/// The edits that led to a difference, and what it is.
std::string TryEdits(TChoices& choices) {
  const std::string folder = "/tmp/Edits." + std::to_string(getpid());
  // Declared before the editor, and so run after it is gone. The folder is removed when the runs
  // have been stopped, also if a trial fails.
  const TAtExit remove([&] { std::filesystem::remove_all(folder); });
  std::filesystem::create_directory(folder);
  String story;
  try {
    TEditor editor(FromUtf8(folder), choices);
    for (TRow row(choices, 100); row.HasMore();) {
      const String done = editor.Edit();
      // Edits that found nothing to do are left out, so the story has just the steps that are
      // needed to follow it.
      if (!done.empty()) story += u"\n  " + done;
    }
    return {};
  } catch (const std::exception& error) {
    return ToUtf8(story) + "\n  " + error.what();
  }
}

}  // namespace
}  // namespace Lumra

int main(int count, char** arguments) {
  using namespace Lumra;
  SetIsIDE();
  FileEncoding() = u"UTF-8";
  InitCore();
  LoadPackage();
  // That a type no longer fits the value kept for the next run is no matter here.
  HostMethods().MessageBoxMethod = [](auto...) { return 0; };
  // Set after the package is loaded, so it applies to the trials. A complaint while a project is
  // read becomes an exception with the first of them as its text, and so the trial fails instead
  // of going on with half a project.
  ComplaintsProc() = [](const auto& complaints) { throw Exception(complaints[0].Describe()); };
  return RunTrials(count, arguments, 20, TryEdits);
}
