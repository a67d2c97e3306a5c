#include "Base/Guid.h"

#include <sys/random.h>

#include <array>

#include "Base/Exceptions.h"

namespace Lumra {

/// A project is full of identifiers, and asking the system takes longer than all else about one. So
/// each thread asks for 16 at a time.
static std::array<unsigned char, 16> TakeRandomBytes() {
  static thread_local std::array<unsigned char, 16> stock[16];
  static thread_local size_t left = 0;
  if (left == 0) {
    if (getrandom(stock, sizeof stock, 0) != sizeof stock) throw EOSError(errno);
    left = std::size(stock);
  }
  return stock[--left];
}

String NewGuidText() {
  auto bytes = TakeRandomBytes();
  bytes[6] = 0x40 | (bytes[6] & 0x0F);  // a random one, by the standard's marks
  bytes[8] = 0x80 | (bytes[8] & 0x3F);
  String text;
  text.reserve(38);
  text += u'{';
  for (int i = 0; i < 16; ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += u'-';
    text += u"0123456789ABCDEF"[bytes[i] >> 4];
    text += u"0123456789ABCDEF"[bytes[i] & 15];
  }
  return text += u'}';
}

}  // namespace Lumra
