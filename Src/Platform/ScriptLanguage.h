#pragma once

#include <functional>
#include <optional>

#include "Base/Variant.h"
#include "Platform/ScriptErrors.h"

namespace Lumra {

/// What went wrong in a script. The message tells it without the kind and the place.
struct EScriptError : Exception {
  EScriptError(const String& kind, const String& description, int line, int column)
      : Exception(description), Kind(kind), Line(line), Column(column) {}

  /// "SyntaxError", or the class of the exception that a member threw. Empty when the script threw
  /// a mere text, and when it was interrupted.
  const String Kind;
  const int Line, Column;  // 0 when not known
};

/// Ends a script that was told to.
[[noreturn]] void RaiseInterrupted();

/// Runs scripts of one language. Everything but Interrupt belongs to one thread at a time. What
/// goes wrong in a script comes out as EScriptError.
class IScriptLanguage {
 public:
  virtual ~IScriptLanguage() = default;

  /// Scripts see the object under the name, and if it is global, its members as names of their own.
  /// Names that the script defines itself come first, then the objects, then their members in the
  /// order in which the objects were added. They are asked for at the moment of use.
  virtual void AddNamedItem(const String& name, const Ref<IDispatch>& object, bool isGlobal) = 0;
  /// Adds the procedures of the text to those there are, and runs what stands outside of them.
  virtual void Load(StringView text) = 0;
  /// Calls back before the statements that begin on these lines, in texts loaded from now on.
  virtual void SetBreakPoints(const std::vector<int>& lines,
                              const std::function<void(int line)>& onLine) = 0;
  /// Only looks for errors that keep the text from running at all.
  virtual void Check(StringView text) = 0;
  virtual Variant Eval(StringView expression) = 0;
  /// Nothing when there is no such procedure. Languages that pass variables by reference leave the
  /// new values in the arguments.
  virtual std::optional<Variant> Call(StringView procedure, std::span<Variant> arguments) = 0;
  /// From any thread: ends the script at work, and lets no other begin until Close.
  virtual void Interrupt() = 0;
  /// Forgets all items and texts, and lets go of all objects. Then everything can begin anew.
  virtual void Close() = 0;
};

/// Exception for a language that this machine does not have.
std::unique_ptr<IScriptLanguage> CreateScriptLanguage(StringView name);

}  // namespace Lumra
