// Signed 16-bit fractions and half floats, changed into each other in place.
#pragma once
#include <cstddef>

namespace gpu {

void halvesFromSigned(std::byte* values, size_t count);
void signedFromHalves(std::byte* values, size_t count);

}  // namespace gpu
