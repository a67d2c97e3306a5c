#include "Output.h"

#include <limits.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <iostream>
#include <utility>

using namespace Lumra;
using namespace std::chrono_literals;

static constexpr auto Patience = 1s;

TOutput::TOutput() : FWriter(u"Output", [this] { Write(); }) {}

TOutput::~TOutput() {
  {
    const std::lock_guard lock(FLock);
    FIsOver = true;
    FHasChanged.notify_all();
  }
  FWriter.Join();
}

void TOutput::Print(const std::string& text) {
  constexpr size_t Much = 1 << 20;
  std::unique_lock lock(FLock);
  FHasChanged.wait(lock, [this] { return FText.size() < Much || FMustHurry.Wait(0); });
  if (FText.empty()) FHasChanged.notify_all();
  FText += text;
}

void TOutput::Flush() {
  std::unique_lock lock(FLock);
  FIsAwaited = true;
  FHasChanged.notify_all();
  FHasChanged.wait_for(lock, Patience, [this] { return FText.empty() && !FIsWriting; });
  FIsAwaited = false;
}

void TOutput::Hurry() {
  FMustHurry.Set();
  const std::lock_guard lock(FLock);
  FHasChanged.notify_all();
}

bool TOutput::IsReaderGone() {
  struct stat status;
  // Of a terminal SIGHUP tells, unless the host is to go on without it.
  if (fstat(STDOUT_FILENO, &status) != 0 || S_ISCHR(status.st_mode)) return false;
  pollfd output{STDOUT_FILENO, 0, 0};
  return poll(&output, 1, 0) > 0 && output.revents & (POLLERR | POLLHUP);
}

/// The body of the thread.
void TOutput::Write() {
  std::unique_lock lock(FLock);
  for (bool isLost = false;;) {
    FHasChanged.wait(lock, [this] { return !FText.empty() || FIsOver; });
    FHasChanged.wait_for(lock, 5ms, [this] { return FIsAwaited || FIsOver; });  // others follow
    if (FText.empty()) return;
    const std::string text = std::exchange(FText, {});
    FIsWriting = true;
    lock.unlock();
    isLost = isLost || !WriteAll(text);
    lock.lock();
    FIsWriting = false;
    FHasChanged.notify_all();
  }
}

/// False when nobody will read any more.
bool TOutput::WriteAll(std::string_view text) {
  const TWaitable stream(STDOUT_FILENO, true);
  while (!text.empty()) {
    const bool mustHurry = WaitForAny({stream, FMustHurry}) == 1;
    if (mustHurry && WaitForAny({stream}, Patience / 1ms) != 0) return false;
    // There is room for so much at least.
    const ssize_t written =
        write(STDOUT_FILENO, text.data(), std::min<size_t>(text.size(), PIPE_BUF));
    if (written > 0) text.remove_prefix(written);
    if (written >= 0 || errno == EINTR || errno == EAGAIN) continue;
    if (errno != EPIPE) std::cout.setstate(std::ios::badbit);  // of which the host tells at its end
    return false;
  }
  return true;
}
