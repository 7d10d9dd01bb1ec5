#include "Utils/Algorism.h"

#include <cmath>
#include <numbers>

namespace zadaradud::algorism {

const std::array<std::uint8_t, 256> kPermutation = {
    151, 160, 137, 91,  90,  15,  131, 13,  201, 95,  96,  53,  194, 233, 7,   225, 140, 36,  103, 30,  69,  142,
    8,   99,  37,  240, 21,  10,  23,  190, 6,   148, 247, 120, 234, 75,  0,   26,  197, 62,  94,  252, 219, 203,
    117, 35,  11,  32,  57,  177, 33,  88,  237, 149, 56,  87,  174, 20,  125, 136, 171, 168, 68,  175, 74,  165,
    71,  134, 139, 48,  27,  166, 77,  146, 158, 231, 83,  111, 229, 122, 60,  211, 133, 230, 220, 105, 92,  41,
    55,  46,  245, 40,  244, 102, 143, 54,  65,  25,  63,  161, 1,   216, 80,  73,  209, 76,  132, 187, 208, 89,
    18,  169, 200, 196, 135, 130, 116, 188, 159, 86,  164, 100, 109, 198, 173, 186, 3,   64,  52,  217, 226, 250,
    124, 123, 5,   202, 38,  147, 118, 126, 255, 82,  85,  212, 207, 206, 59,  227, 47,  16,  58,  17,  182, 189,
    28,  42,  223, 183, 170, 213, 119, 248, 152, 2,   44,  154, 163, 70,  221, 153, 101, 155, 167, 43,  172, 9,
    129, 22,  39,  253, 19,  98,  108, 110, 79,  113, 224, 232, 178, 185, 112, 104, 218, 246, 97,  228, 251, 34,
    242, 193, 238, 210, 144, 12,  191, 179, 162, 241, 81,  51,  145, 235, 249, 14,  239, 107, 49,  192, 214, 31,
    181, 199, 106, 157, 184, 84,  204, 176, 115, 121, 50,  45,  127, 4,   150, 254, 138, 236, 205, 93,  222, 114,
    67,  29,  24,  72,  243, 141, 128, 195, 78,  66,  215, 61,  156, 180};

namespace {

struct Axis {
  explicit Axis(double v) : offset(v - std::floor(v)) {
    double cell = std::fmod(std::floor(v), 256.0);
    if (cell < 0) cell += 256.0;
    lattice = static_cast<int>(cell);
    fade = offset * offset * offset * (offset * (offset * 6 - 15) + 10);
  }
  int lattice;
  double offset;
  double fade;
};

int Shuffled(int index) { return kPermutation[index & 255]; }

double Lerp(double t, double a, double b) { return a + t * (b - a); }

// One of twelve directions, four of them twice.
double Gradient(int hash, double x, double y, double z) {
  const int h = hash & 15;
  const double u = h < 8 ? x : y;
  const double v = h < 4 ? y : h == 12 || h == 14 ? x : z;
  return ((h & 1) ? -u : u) + ((h & 2) ? -v : v);
}

}  // namespace

double CalculatePersperctiveDistance(double fov, double size) {
  return size / (2 * std::tan(fov * 0.5 * std::numbers::pi / 180));
}

double PerlinNoise(double x, double y, double z) {
  if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(z)) return 0;
  const Axis ax(x), ay(y), az(z);
  const auto corner = [&](int i, int j, int k) {
    const int hash = Shuffled(Shuffled(Shuffled(ax.lattice + i) + ay.lattice + j) + az.lattice + k);
    return Gradient(hash, ax.offset - i, ay.offset - j, az.offset - k);
  };
  const auto edge = [&](int j, int k) { return Lerp(ax.fade, corner(0, j, k), corner(1, j, k)); };
  const auto face = [&](int k) { return Lerp(ay.fade, edge(0, k), edge(1, k)); };
  return Lerp(az.fade, face(0), face(1));
}

}  // namespace zadaradud::algorism
