#pragma once

#include <string>

/// Ends the programs of this process when that dies before them, whatever it dies of. Else a
/// deployment could go on unseen, and the next build run beside it.
namespace Lumra::ProgramGuard {

/// The program leads a session of its own. That ends with it, as does all else that it has started:
/// the mark stands in the environment of that.
void Add(int id, const std::string& mark);
/// It has ended, or may go on without this process.
void Remove(int id);
/// To all of them, as when this process is suspended and goes on.
void Send(int signal);

}  // namespace Lumra::ProgramGuard
