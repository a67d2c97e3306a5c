#include "Core/Utils/ErrorReporting.h"

namespace Lumra {

static std::atomic<TErrorReportingProc> ErrorReporter;
static std::atomic<TStackTraceProc> StackTracer;

void AssignGlobalErrorReportingProcedure(TErrorReportingProc procedure) {
  ErrorReporter = procedure;
}

void RemoveGlobalErrorReportingProcedure(TErrorReportingProc procedure) {
  ErrorReporter.compare_exchange_strong(procedure, nullptr);
}

void ReportGlobalError(const String& message) {
  const TErrorReportingProc report = ErrorReporter;
  if (!report) throw Exception(u"Unable to report global error : " + message);
  report(message);
}

void AssignStackTraceProc(TStackTraceProc function) { StackTracer = function; }

String GetStackTrace(bool first, bool second, bool third) {
  const TStackTraceProc trace = StackTracer;
  return trace ? trace(first, second, third) : String();
}

}  // namespace Lumra
