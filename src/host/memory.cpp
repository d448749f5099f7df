#include "host/memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>

namespace vortan {
namespace {

constexpr std::size_t largePage = 2 * 1024 * 1024;

bool isLarge(std::size_t bytes) { return bytes >= 2 * largePage; }

}  // namespace

void keepFreedMemory() {
  mallopt(M_MMAP_THRESHOLD, 32 << 20);  // the most that it takes
  mallopt(M_TRIM_THRESHOLD, 256 << 20);
}

void* allocateLarge(std::size_t bytes) {
  if (!isLarge(bytes)) return ::operator new(bytes);
  if (bytes > PTRDIFF_MAX - largePage) throw std::bad_alloc();
  const std::size_t rounded = (bytes + largePage - 1) / largePage * largePage;
  void* const memory = std::aligned_alloc(largePage, rounded);
  if (!memory) throw std::bad_alloc();
  madvise(memory, rounded, MADV_HUGEPAGE);  // only a wish: it may fail
  return memory;
}

void freeLarge(void* memory, std::size_t bytes) {
  if (isLarge(bytes))
    std::free(memory);
  else
    ::operator delete(memory);
}

}  // namespace vortan
