#pragma once

/// Ends the programs of this process when that dies before them, whatever it dies of. Else a
/// deployment could go on unseen, and the next build run beside it.
namespace Lumra::ProgramGuard {

/// The program leads a session of its own, which ends with it.
void Add(int id);
/// It has ended, or may go on without this process.
void Remove(int id);
/// To all of them, as when this process is suspended and goes on.
void Send(int signal);

}  // namespace Lumra::ProgramGuard
