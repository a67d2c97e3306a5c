#pragma once

#include <string>

namespace Lumra {

/// Asks the system for large pages where they fit, before the memory is first used. Else it takes
/// longer to get a long text's memory, 4 KB at a time, than to fill it.
void UseLargePages(void* start, size_t size);

/// Room for a text that may be as long as a file.
template <class TText> void ReserveLarge(TText& text, size_t size) {
  text.reserve(size);
  UseLargePages(text.data(), size * sizeof(text[0]));
}

/// Gives the many small objects that are made next large pages too. The size is that of all of
/// them.
void PrepareHeap(size_t size);

}  // namespace Lumra
