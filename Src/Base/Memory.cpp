#include "Base/Memory.h"

#include <sys/mman.h>

#include <cstdint>

namespace Lumra {

void UseLargePages(void* start, size_t size) {
  constexpr uintptr_t Page = 2 << 20;
  const auto address = reinterpret_cast<uintptr_t>(start);
  const uintptr_t first = (address + Page - 1) / Page * Page;
  const uintptr_t end = (address + size) / Page * Page;
  if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

}  // namespace Lumra
