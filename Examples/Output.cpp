#include "Output.h"

#include <limits.h>
#include <poll.h>
#include <unistd.h>

#include <cstring>
#include <iostream>

using namespace Lumra;

TOutput::TOutput() : FWriter(u"Output", [this] { Write(); }) {}

TOutput::~TOutput() {
  FIsOver.Set();
  FWriter.Join();
}

void TOutput::Print(const std::string& text) {
  constexpr size_t Much = 1 << 20;
  std::unique_lock lock(FLock);
  FHasRoom.wait(lock, [this] { return FText.size() < Much || FMustHurry.Wait(0); });
  FText += text;
  FHasText.Set();
}

void TOutput::Hurry() {
  FMustHurry.Set();
  const std::lock_guard lock(FLock);
  FHasRoom.notify_all();
}

bool TOutput::IsReaderGone() {
  pollfd output{STDOUT_FILENO, 0, 0};
  return poll(&output, 1, 0) > 0 && output.revents & (POLLERR | POLLHUP);
}

/// The body of the thread.
void TOutput::Write() {
  constexpr int Pause = 5;  // other lines follow closely
  for (bool isOver = false, isLost = false; !isOver;) {
    WaitForAny({FHasText, FIsOver});
    isOver = FIsOver.Wait(Pause);
    std::string text;
    {
      const std::lock_guard lock(FLock);
      text.swap(FText);
      FHasRoom.notify_all();
    }
    isLost = isLost || !WriteAll(text);
  }
}

/// False when nobody will read any more.
bool TOutput::WriteAll(std::string_view text) {
  const TWaitable stream(STDOUT_FILENO, true);
  while (!text.empty()) {
    constexpr int Patience = 1000;
    if (WaitForAny({stream, FMustHurry}) == 1 && WaitForAny({stream}, Patience) != 0) return false;
    // There is room for so much at least.
    const ssize_t written =
        write(STDOUT_FILENO, text.data(), std::min<size_t>(text.size(), PIPE_BUF));
    if (written > 0) text.remove_prefix(written);
    if (written >= 0 || errno == EINTR || errno == EAGAIN) continue;
    if (errno != EPIPE) std::cerr << "The output is lost: " << std::strerror(errno) << std::endl;
    return false;
  }
  return true;
}
