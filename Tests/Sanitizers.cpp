// Part of every test program. The engine for JavaScript is built without sanitizers, which would
// misunderstand it.
#include <memory>

/// Memory that it and other runtimes keep until the process ends.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libjavascriptcoregtk\nleak:libpython3\nleak:libmono\nleak:libcrypto";
}
// A library that is loaded later has its thread-local variables where both sanitizers err.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
/// Processes that scripts have forked may start threads.
extern "C" const char* __tsan_default_options() {
  return "intercept_tls_get_addr=0:die_after_fork=0";
}
/// The runtime of managed code copies pieces of the stack.
extern "C" const char* __asan_default_suppressions() { return "interceptor_via_lib:libmono"; }
/// The locks of that engine cannot be seen.
extern "C" const char* __tsan_default_suppressions() {
  return "race:libjavascriptcoregtk\nrace:libglib";
}

/// It shares this code with us, but calls it on objects without type information. This copy, which
/// goes before all others, is compiled without the check for that.
template class std::_Sp_counted_base<std::__default_lock_policy>;
