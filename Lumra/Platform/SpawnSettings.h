#pragma once

#include <signal.h>
#include <spawn.h>

namespace Lumra {

/// For posix_spawn, which gives each program a session of its own.
struct TSpawnSettings {
  TSpawnSettings() {
    posix_spawn_file_actions_init(&Actions);
    posix_spawnattr_init(&Attributes);
    // No signal is blocked or ignored, whatever this process does with it.
    sigset_t all;
    sigfillset(&all);
    posix_spawnattr_setsigdefault(&Attributes, &all);
    posix_spawnattr_setflags(&Attributes,
                             POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
  }
  TSpawnSettings(const TSpawnSettings&) = delete;
  ~TSpawnSettings() {
    posix_spawn_file_actions_destroy(&Actions);
    posix_spawnattr_destroy(&Attributes);
  }

  posix_spawn_file_actions_t Actions;
  posix_spawnattr_t Attributes;
};

}  // namespace Lumra
