// Exact arithmetic on the times of containers.
#pragma once

#include <cstdint>

namespace zadaradud::media {

struct Rational {
  std::int64_t num = 0, den = 0;  // 0/0: not known
  bool operator==(const Rational&) const = default;
};

// Reduced, with a positive denominator; 0/0 where that cannot be.
Rational MakeRational(std::int64_t num, std::int64_t den);

// a * b / c, halves away from zero. False when c is not positive or the result does not fit.
bool RescaleRound(std::int64_t a, std::int64_t b, std::int64_t c, std::int64_t* out);

// For times that a file is free to choose: these stop at the ends of the range.
std::int64_t SaturatedSum(std::int64_t a, std::int64_t b);
std::int64_t SaturatedDifference(std::int64_t a, std::int64_t b);

}  // namespace zadaradud::media
