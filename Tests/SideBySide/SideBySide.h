// Side-by-side measurements: the same work done by our code and by what a person would use instead.
//
//   SIDE_BY_SIDE("sha1") {
//     auto bytes = ...;                                    // prepared once, not timed
//     compare([&] { ours(bytes); }, [&] { theirs(bytes); });
//   }
//
// ./bench runs them and prints "sha1 <ours> <theirs> <ratio>": medians in milliseconds, below 1 where ours is faster.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <type_traits>

namespace side_by_side {

// Seconds that one round took. A work that measures itself returns them; any other is timed from outside.
using Round = std::function<double()>;

template <class Work>
Round timed(Work work) {
  if constexpr (std::is_convertible_v<std::invoke_result_t<Work>, double>) {
    return work;
  } else {
    return [work = std::move(work)]() mutable {
      const auto start = std::chrono::steady_clock::now();
      work();
      return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
  }
}

// Runs both in turn `rounds` times after one unmeasured round each, and prints the line of the running measurement.
void compareRounds(const Round& ours, const Round& theirs, int rounds);

template <class Ours, class Theirs>
void compare(Ours ours, Theirs theirs, int rounds = 9) {
  compareRounds(timed(std::move(ours)), timed(std::move(theirs)), rounds);
}

// The line of a measurement of memory.
void compareBytes(double ours, double theirs);

// Keeps the optimiser from dropping a result that nobody reads.
template <class T>
void keep(const T& value) {
  asm volatile("" : : "g"(&value) : "memory");
}

struct Registration {
  Registration(const char* name, void (*measure)());
};

}  // namespace side_by_side

#define SIDE_BY_SIDE_JOIN2(a, b) a##b
#define SIDE_BY_SIDE_JOIN(a, b) SIDE_BY_SIDE_JOIN2(a, b)
#define SIDE_BY_SIDE(name)                                                            \
  static void SIDE_BY_SIDE_JOIN(measure_, __LINE__)();                                \
  static const side_by_side::Registration SIDE_BY_SIDE_JOIN(registration_, __LINE__)( \
      name, &SIDE_BY_SIDE_JOIN(measure_, __LINE__));                                  \
  static void SIDE_BY_SIDE_JOIN(measure_, __LINE__)()
