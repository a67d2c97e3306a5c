// The interfaces between action types of packages and the program. A class that does the work of an
// action implements one of the first group; the program's objects answer the others. Scripts know
// them by the same members.

namespace KW80CustomActionInterfaces {

// Does the work of an action, or decides whether its children run.
public interface ICustomAction {
  // False refuses the settings, and what AddError was told says why. With true, that only warns.
  bool Validate(ICustomActionValidateContext context);
  bool Execute(ICustomActionExecuteContext context);
  // Whether Execute, which follows, can be ended by Terminate.
  bool CanTerminate { get; }
  // Comes from another thread.
  void Terminate(ICustomActionExecuteContext context);
}

// Chooses a program and tells what its end means.
public interface ICustomExecuteAction {
  string GetExecutablePath(ICustomActionExecuteContext context);
  // Both end the work with false.
  bool GetCommandLine(ICustomActionExecuteContext context, ICommandLineBuilder commandLine);
  bool BeforeExecute(ICustomActionExecuteContext context, ICommandLineBuilder commandLine,
                     ref bool redirectStdOut, ref bool redirectStdErr, ref bool liveCapture,
                     ref bool hideWindow, ref bool waitForCompletion);
  bool Validate(ICustomActionValidateContext context);
  // Whether the exit code stands for a success.
  bool InterpretResult(ICustomActionExecuteContext context, int exitCode);
  // What the action has achieved.
  bool OnSuccess(ICustomActionExecuteContext context, int exitCode);
  bool OnFailure(ICustomActionExecuteContext context, int exitCode);
  void OnStdOut(ICustomActionExecuteContext context, string text);
  void OnStdErr(ICustomActionExecuteContext context, string text);
  // If empty, that in the path of the program, or the current one if the path is a mere name.
  string GetStartDir(ICustomActionExecuteContext context);
}

// Lists what a loop goes through.
public interface ICustomIteratorAction {
  bool Validate(ICustomActionValidateContext context);
  bool InitialiseIterator(ICustomActionExecuteContext context, IStringsObject items);
  // Of an iteration, which count from 1.
  string GetCurrentValue(ICustomActionExecuteContext context, IStringsObject items, int iteration);
  bool IsVariableCompulsory(ICustomActionExecuteContext context);
}

// What an action may answer besides, while its project is being edited.

public interface ICustomActionDesignTime {
  void OnLoaded(ICustomActionDesignTimeContext context);
  void OnPropertiesChanged(ICustomActionDesignTimeContext context);
}

public interface ICustomActionDesignTimeCleanup {
  void Cleanup(ICustomActionDesignTimeContext context);
}

public interface ICustomActionRenameVariables {
  // Of "Old=New" lines.
  void RenameVariables(ICustomActionDesignTimeContext context, IStringsObject names);
}

// What the program answers.

public enum TStatusTag { Information, Success, Warning, Error, Debug }

public interface ICustomActionContext {
  IPropertyStore Properties { get; }
  IActionInfo ActionInfo { get; }
  ICustomActionEvents ScriptEvents { get; }
  IPropertySetService PropertySetService { get; }
  IProjectObjectService ProjectObjectService { get; }
  IFileSetService FileSetService { get; }
  // Set by BeforeExecute: the name of a variable that gets what the program writes.
  string OutputVariable { get; set; }
  bool IsStopSignalled { get; }

  void SendLogMessage(string message, TStatusTag status);
  void SendProgressMessage(string status, int progress);
  void StartMessageGroup(string title);
  void EndMessageGroup();
  void SendStringMetric(string category, string metric, string value);
  void SendIntegerMetric(string category, string metric, int value);
  void SetLogTitle(string title);

  string ExpandExpression(string expression, bool raiseExceptions);
  // Null for one that cannot be expanded; the log tells why.
  string TryExpandExpression(string propertyName, string expression, bool mustNotBeEmpty);
  object GetVariable(string name);
  void SetVariable(string name, object value);
  IVariablesList GetVariablesList(bool onlyEditable);
  string EncryptString(string text);
  string DecryptString(string text);
  // False for one that has failed, or that the action does not have.
  bool ExecuteScriptEvent(string name);
  // Null when there is none.
  IOptionsObject GetOptionsObject(string category, string name);
}

public interface ICustomActionExecuteContext : ICustomActionContext {}
public interface ICustomActionDesignTimeContext : ICustomActionContext {}

public interface ICustomActionValidateContext : ICustomActionContext {
  void AddError(string subject, string message);
  string TryExpandExpressionValidate(string propertyName, string expression, bool mustNotBeBlank);
  void SendOptionsValidationError(string message);
}

// The settings that every action has. Scripts know only the first three by these names, and all as
// Get_Comment() and Set_Comment(text).
public interface IActionInfo {
  bool Enabled { get; set; }
  bool IgnoreFailure { get; set; }
  string Description { get; set; }
  string Comment { get; set; }
  // In milliseconds.
  int PauseInterval { get; set; }
  int MaxRetryAttempts { get; set; }
  int RetryPauseInterval { get; set; }
  bool SuppressStatusMessages { get; set; }
  // The name of the variable that gets the log.
  string LogToVariable { get; set; }
  string ExecuteConditionScriptText { get; set; }
  string ExecuteConditionScriptLang { get; set; }
  string Copyright { get; }
  bool CanTimeout { get; }
  bool EnableTimeout { get; set; }
  // In minutes.
  int TimeoutLength { get; set; }
}

// A property with an index: Event.ParameterValues["Line"] = 5.
public interface IIndexed<TIndex, TValue> {
  TValue this[TIndex index] { get; set; }
}

// The scripts that an author of projects can write for the action.
public interface ICustomActionEvents {
  int Count { get; }
  // Null when there is none.
  IIndexed<int, ICustomActionEvent> ActionEvents { get; }
  IIndexed<string, ICustomActionEvent> ActionEventsByName { get; }
}

public interface ICustomActionEvent {
  string EventName { get; }
  int ParameterCount { get; }
  IIndexed<int, string> ParameterNames { get; }
  // Can be set before ExecuteScriptEvent, and read behind it.
  IIndexed<string, object> ParameterValues { get; }
}

// A page of options that a package defines.
public interface IOptionsObject {
  string Name { get; }
  string Category { get; }
  string SearchKeywords { get; }
  IPropertyStore Properties { get; }
}

public interface IPropertyStore {
  int Count { get; }
  IProperty Items(int index);
  // Null when there is none.
  IProperty FindProperty(string name);
  // -1 when there is none.
  int IndexOf(string name);
  string GetAsString(string name);
  bool GetAsBoolean(string name);
  object GetValue(string name);
  void SetValue(string name, object value);
}

public interface IProperty {
  string Name { get; }
  object Value { get; set; }
  string AsString { get; set; }
  int AsInteger { get; set; }
  bool AsBoolean { get; set; }
  double AsFloat { get; set; }
  // As the package says, until the action changes them.
  string Category { get; set; }
  string Alias { get; set; }
  string Description { get; set; }
  string FileFilter { get; set; }
  int StringSubType { get; set; }
  bool IsHidden { get; set; }
  bool IsReadOnly { get; set; }
  bool Encrypted { get; set; }
}

public interface IStringsObject {
  string Text { get; set; }
  int Count { get; }
  string this[int index] { get; set; }
  int Add(string text);
  void Insert(int index, string text);
  void Delete(int index);
  void Clear();
  int IndexOf(string text);
}

public interface IVariablesList : IStringsObject {}

// What actions define while a project runs. Who finds none gets null.

// The categories are "FileSetObject", "PropertySetObject", "XMLObject" and "ListObject".
public interface IProjectObject {
  string Category { get; }
  string Name { get; set; }
  // Empties a list, and forgets the files that a set has found.
  void Reset();
}

public interface IProjectObjectList {
  int Count { get; }
  // The first of any category.
  IProjectObject FindObjectByName(string name);
  IProjectObject ProjectObjects(int index);
}

public interface IProjectObjectService {
  // Only what actions have defined can be registered. The first of a name and category stays.
  void RegisterObject(IProjectObject projectObject);
  void UnRegisterObject(IProjectObject projectObject);
  IProjectObject GetRegisteredObject(string name, string category);
  bool IsDuplicateObject(string name, string category);
  // Keeps others from the object until it is released.
  IProjectObject AquireProjectObject(string name, string category);
  void ReleaseObject(IProjectObject projectObject);
}

public interface IPropertySet : IProjectObject {
  string TypeName();
  bool HasProperty(string name);
  string GetPropertyAsString(string name, bool raiseExceptions);
  void SetPropertyAsString(string name, string value, bool raiseExceptions);
}

public interface IPropertySetList {
  int Count { get; }
  IPropertySet FindPropertySetByName(string name);
  IPropertySet PropertySets(int index);
}

public interface IPropertySetService {
  // Those of a type, or all.
  IPropertySetList GetPropertySetList(string typeFilter);
  IPropertySet GetPropertySetByName(string name);
  IPropertySet GetPropertySetByIndex(int index);
  // -1 when there is none.
  int GetPropertySetIndex(string name);
}

public enum TFileSetQuoteType { Double, Single, None }
public enum TFileSetSepType { CRLF, CR, LF, Comma, Space, Tab, Colon, SemiColon, Other, None }

public interface IFileSet {
  string Name { get; }
  string ExpandedBaseDirectory { get; }
  TFileSetQuoteType OutputQuoteType { get; set; }
  TFileSetSepType OutputSeparatorType { get; set; }
  // Looks for the files anew.
  void Refresh();
  int Count { get; }
  bool IsEmpty { get; }
  string FileName(int index);
  long GetTotalSize();
  string GetFileList();
  // In scripts, GetFileSetByName("Sources").GetFileListEx(fsqtNone, spLF) gives the paths, one a
  // line. With fsqtSingle or fsqtDouble they stand in quotes.
  string GetFileListEx(TFileSetQuoteType quoteType, TFileSetSepType separatorType);
}

public interface IFileSetList {
  int Count { get; }
  IFileSet FindFileSetByName(string name);
  IFileSet FileSets(int index);
}

public interface IFileSetService {
  IFileSetList GetFileSetList();
  IFileSet GetFileSetByName(string name);
  IFileSet GetFileSetByIndex(int index);
  // -1 when there is none.
  int GetFileSetIndex(string name);
}

public enum TQuoted { None, Single, Double, AutoSingle, AutoDouble }

public interface ICommandLineBuilder {
  string DefaultValueSeparator { get; set; }
  string DefaultArgumentSeparator { get; set; }
  int Count { get; }
  string AsString { get; }
  IArgument GetArgument(int index);
  IArgument GetArgumentByName(string name);
  IArgument AddArgument(string name, string value, TQuoted quoted);
  // Its value is never shown in a log.
  IArgument AddPasswordArgument(string name, string value, TQuoted quoted);
  void RemoveArgument(IArgument argument);
  void RemoveArgumentByName(string name);
}

public interface IArgument {
  string Name { get; set; }
  string Value { get; set; }
  TQuoted Quoted { get; set; }
  // Of a name without a value.
  bool QuoteName { get; set; }
  string NameValueSeparator { get; set; }
  // Follows the argument when there is another one.
  string Separator { get; set; }
  string AsString { get; }
  // With asterisks in place of a secret.
  string AsLogString { get; }
}

}
