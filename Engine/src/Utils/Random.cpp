#include "Utils/Random.h"

#include <algorithm>
#include <chrono>
#include <cstdint>

namespace zadaradud {

std::mt19937 Random::MakeEngine() {
  std::random_device device("/dev/urandom");
  const auto clock = std::chrono::steady_clock::now().time_since_epoch();
  const auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(clock).count();
  std::seed_seq seed{device(), static_cast<unsigned>(nanoseconds)};
  return std::mt19937(seed);
}

std::mt19937& Random::Engine() {
  thread_local std::mt19937 engine = MakeEngine();
  return engine;
}

double Random::get(double a, double b) {
  return std::uniform_real_distribution<double>(std::min(a, b), std::max(a, b))(Engine());
}

int Random::pick(int a, int b) { return std::uniform_int_distribution<int>(a, b)(Engine()); }

}  // namespace zadaradud
