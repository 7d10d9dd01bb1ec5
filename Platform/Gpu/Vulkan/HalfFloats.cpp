#include "Platform/Gpu/Vulkan/HalfFloats.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace gpu {
namespace {

uint16_t halfOf(float value) {  // of a number in [-1, 1], to the nearest
  const uint16_t sign = std::signbit(value) ? 0x8000 : 0;
  value = std::fabs(value);
  if (value < 0x1p-14f) return sign | uint16_t(std::lrint(value * 0x1p24f));
  int exponent;
  const float fraction = std::frexp(value, &exponent);  // a rounded-up fraction carries into the exponent, as it should
  return uint16_t(sign | (((exponent + 13) << 10) + std::lrint(fraction * 2048)));
}

float valueOf(uint16_t half) {
  const int exponent = half >> 10 & 31, fraction = half & 1023;
  const float value = exponent ? std::ldexp(float(fraction + 1024), exponent - 25) : float(fraction) * 0x1p-24f;
  return half & 0x8000 ? -value : value;
}

template <class Change>
void changeEach(std::byte* values, size_t count, Change change) {
  for (size_t i = 0; i < count; ++i) {
    uint16_t value;
    std::memcpy(&value, values + 2 * i, 2);
    value = change(value);
    std::memcpy(values + 2 * i, &value, 2);
  }
}

}  // namespace

void halvesFromSigned(std::byte* values, size_t count) {
  changeEach(values, count, [](uint16_t value) { return halfOf(std::max(float(int16_t(value)) / 32767, -1.0f)); });
}

void signedFromHalves(std::byte* values, size_t count) {
  changeEach(values, count, [](uint16_t value) {
    return uint16_t(int16_t(std::lrint(std::clamp(valueOf(value), -1.0f, 1.0f) * 32767)));
  });
}

}  // namespace gpu
