#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "Lumra/Base/Threads.h"

/// The standard output. Who reads it may be slow, have stopped or be gone, which must not keep a
/// build from its end, nor the host from saving what that has left.
class TOutput {
 public:
  TOutput();
  /// Waits until all is read.
  ~TOutput();

  /// Waits only while there is much that nobody has read yet.
  void Print(const std::string& text);
  /// Lets the reader have what stands before an error, unless that takes long.
  void Flush();
  /// From now on nothing waits long for a reader that has stopped.
  void Hurry();
  static bool IsReaderGone();

 private:
  void Write();
  bool WriteAll(std::string_view text);

  std::mutex FLock;  // of all up to the event
  std::condition_variable FHasChanged;
  std::string FText;  // that nobody writes yet
  bool FIsWriting = false, FIsAwaited = false, FIsOver = false;
  Lumra::TEvent FMustHurry{Lumra::TEvent::Manual};
  Lumra::TThread FWriter;
};
