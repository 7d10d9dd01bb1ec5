// Scripts and shaders read the time of day, and scripts seed their random numbers with it. Included by one file of a
// test program, this takes the place of the two functions that they get it from, so that a test can say what time it
// is.
#pragma once

#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <chrono>

namespace wallpapers {

inline std::atomic<time_t> pretendedTime{0};  // seconds since 1970; 0 tells the truth

}  // namespace wallpapers

extern "C" int gettimeofday(timeval* time, void* zone) noexcept {
  const time_t pretended = wallpapers::pretendedTime;
  if (pretended == 0) return static_cast<int>(syscall(SYS_gettimeofday, time, zone));
  *time = {pretended, 0};
  return 0;
}

std::chrono::system_clock::time_point std::chrono::system_clock::now() noexcept {
  timeval time{};
  gettimeofday(&time, nullptr);
  return time_point(seconds(time.tv_sec) + microseconds(time.tv_usec));
}
