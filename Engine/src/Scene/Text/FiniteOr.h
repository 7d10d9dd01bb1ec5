#pragma once

#include <cmath>

namespace zadaradud {

inline float FiniteOr(float value, float otherwise) { return std::isfinite(value) ? value : otherwise; }

}  // namespace zadaradud
