// Memory for arrays of millions of numbers.
#pragma once

#include <cstddef>
#include <new>
#include <utility>
#include <vector>

namespace vortan {

// Freed memory stays with the program, which soon asks for as much again: fresh pages cost more
// time than what is done with many of them. For the start of a program, before it has threads.
void keepFreedMemory();

// In pages as large as the system has them. Throws std::bad_alloc.
void* allocateLarge(std::size_t bytes);
void freeLarge(void* memory, std::size_t bytes);

// For vectors whose elements are computed or read next: new ones aren't set to 0 before.
template <typename Value>
struct UnsetAllocator {
  using value_type = Value;

  UnsetAllocator() = default;
  template <typename Other>
  UnsetAllocator(const UnsetAllocator<Other>&) {}

  Value* allocate(std::size_t count) {
    return static_cast<Value*>(allocateLarge(count * sizeof(Value)));
  }
  void deallocate(Value* memory, std::size_t count) { freeLarge(memory, count * sizeof(Value)); }

  template <typename Element>
  void construct(Element* place) {
    ::new (static_cast<void*>(place)) Element;
  }
  template <typename Element, typename... Arguments>
  void construct(Element* place, Arguments&&... arguments) {
    ::new (static_cast<void*>(place)) Element(std::forward<Arguments>(arguments)...);
  }
  bool operator==(const UnsetAllocator&) const = default;
};
template <typename Value>
using UnsetVector = std::vector<Value, UnsetAllocator<Value>>;

}  // namespace vortan
