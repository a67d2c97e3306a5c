#include "Base/Guid.h"

#include <sys/random.h>

#include "Base/Exceptions.h"

namespace Lumra {

String NewGuidText() {
  unsigned char bytes[16];
  if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) throw EOSError(errno);
  bytes[6] = 0x40 | (bytes[6] & 0x0F);  // a random one, by the standard's marks
  bytes[8] = 0x80 | (bytes[8] & 0x3F);
  String text = u"{";
  for (int i = 0; i < 16; ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += u'-';
    text += u"0123456789ABCDEF"[bytes[i] >> 4];
    text += u"0123456789ABCDEF"[bytes[i] & 15];
  }
  return text + u"}";
}

}  // namespace Lumra
