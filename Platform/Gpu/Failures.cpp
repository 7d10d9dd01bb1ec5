#include "Platform/Gpu/Failures.h"

#include <atomic>

namespace gpu {
namespace {

std::array<std::atomic<unsigned>, size_t(Fail::Drawable) + 1> countdowns;  // 0: nothing fails

}  // namespace

void failNext(Fail kind, unsigned after) { countdowns[size_t(kind)] = after + 1; }

bool fails(Fail kind) {
  auto& countdown = countdowns[size_t(kind)];
  unsigned left = countdown.load(std::memory_order_relaxed);
  while (left && !countdown.compare_exchange_weak(left, left - 1)) {
  }
  return left == 1;
}

}  // namespace gpu
