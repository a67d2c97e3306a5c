#pragma once

namespace Lumra {

/// Slows down those who post when those who handle records fall behind. It counts the records in
/// all queues of the process.
struct TMessagingControl {
  static int GetGlobalQueueDepth();
  static void ChangeGlobalQueueDepth(int change);
  static void PushbackIfNeeded();
  /// Tells that the calling thread empties a queue: it must not wait for itself.
  static void NeverPushBackThisThread();
};

}  // namespace Lumra
