// Random numbers. Each thread draws from an engine of its own, seeded at its first draw.
#pragma once

#include <random>

namespace zadaradud {

struct Random {
  static std::mt19937 MakeEngine();
  static std::mt19937& Engine();

  // From [a, b), the bounds in either order.
  static double get(double a, double b);
  // From a to b, both included; a <= b.
  static int pick(int a, int b);
};

}  // namespace zadaradud
