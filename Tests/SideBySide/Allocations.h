// For measurements of work that must not allocate: a program that asks for this count has it kept.
#pragma once

#include <cstddef>
#include <stdexcept>

namespace side_by_side {

// How often this thread has allocated with operator new.
std::size_t allocations();

// Fails the measurement when the work allocates.
template <class Work>
void expectNoAllocations(Work work) {
  const std::size_t before = allocations();
  work();
  if (allocations() != before) throw std::runtime_error("allocates where it must not");
}

}  // namespace side_by_side
