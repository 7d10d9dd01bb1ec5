#pragma once

#include <chrono>
#include <optional>

namespace zadaradud {

// What the clock on the wall shows, from 0 at midnight up to 1. Nothing when the local time cannot be told.
std::optional<double> LocalTimeOfDay(std::chrono::system_clock::time_point instant);

}  // namespace zadaradud
