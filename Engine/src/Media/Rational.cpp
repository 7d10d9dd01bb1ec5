#include "Media/Rational.h"

#include <algorithm>
#include <numeric>

namespace zadaradud::media {
namespace {

__extension__ using Wide = __int128;

std::int64_t Saturated(Wide value) { return static_cast<std::int64_t>(std::clamp<Wide>(value, INT64_MIN, INT64_MAX)); }

}  // namespace

Rational MakeRational(std::int64_t num, std::int64_t den) {
  if (den == 0 || num == INT64_MIN || den == INT64_MIN) return {};
  const std::int64_t divisor = den < 0 ? -std::gcd(num, den) : std::gcd(num, den);
  return {num / divisor, den / divisor};
}

bool RescaleRound(std::int64_t a, std::int64_t b, std::int64_t c, std::int64_t* out) {
  if (c <= 0) return false;
  const Wide product = Wide{a} * b;
  const Wide quotient = (product + (product < 0 ? -(c / 2) : c / 2)) / c;
  if (quotient != Saturated(quotient)) return false;
  *out = static_cast<std::int64_t>(quotient);
  return true;
}

std::int64_t SaturatedSum(std::int64_t a, std::int64_t b) { return Saturated(Wide{a} + b); }
std::int64_t SaturatedDifference(std::int64_t a, std::int64_t b) { return Saturated(Wide{a} - b); }

}  // namespace zadaradud::media
