#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Throws the exception at hand as one of the system, with the text that it has: code of packages
/// and hosts may throw anything.
[[noreturn]] void RethrowAsException();

// What a host does about errors that nobody handles, and how it describes where they happened.

using TErrorReportingProc = void (*)(const String& message);
using TStackTraceProc = String (*)(bool, bool, bool);

void AssignGlobalErrorReportingProcedure(TErrorReportingProc procedure);
/// Changes nothing when another one is in its place.
void RemoveGlobalErrorReportingProcedure(TErrorReportingProc procedure);
/// Exception when no procedure takes the message.
void ReportGlobalError(const String& message);

void AssignStackTraceProc(TStackTraceProc function);
/// The host's function knows what the flags mean.
String GetStackTrace(bool first = false, bool second = false, bool third = false);

/// Puts the text before the earlier reports, in a file beside the temporary ones. Never fails.
void WriteBugReportFile(StringView text);

}  // namespace Lumra
