#include "Scene/Particle/ParticleNoise.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Utils/Algorism.h"

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace zadaradud {
namespace {

constexpr float kSkew2 = 0.3660254f, kUnskew2 = 0.21132487f;
constexpr float kSkew3 = 0.33333334f, kUnskew3 = 0.16666667f;

constexpr float kGradX[12] = {1, -1, 1, -1, 1, -1, 1, -1, 0, 0, 0, 0};
constexpr float kGradY[12] = {1, 1, -1, -1, 0, 0, 0, 0, 1, -1, 1, -1};
constexpr float kGradZ[12] = {0, 0, 0, 0, 1, 1, -1, -1, 1, 1, -1, -1};

// The low 32 bits of a whole number. Those of a float beyond 2^62 are all 0.
std::uint32_t Cell(float whole) {
  return std::abs(whole) < 0x1p62f ? static_cast<std::uint32_t>(static_cast<std::int64_t>(whole)) : 0;
}

std::uint32_t Shuffled(std::uint32_t index) { return algorism::kPermutation[index & 255]; }

float Fourth(float v) { return (v * v) * (v * v); }

float Gradient1(std::uint32_t hash, float d) {
  const float g = static_cast<float>((hash & 7) + 1) * d;
  return hash & 8 ? -g : g;
}

// Here and below, a weight that is no number fails the comparison: that is how input that is not finite gives 0.
float Corner2(std::uint32_t hash, float dx, float dy) {
  const float weight = std::fma(-dy, dy, std::fma(-dx, dx, 0.5f));
  if (!(weight >= 0)) return 0;
  const float u = hash & 0x3C ? dy : dx, v = hash & 0x3C ? dx : dy;
  return Fourth(weight) * ((hash & 1 ? -u : u) + (hash & 2 ? -2 * v : 2 * v));
}

float Corner3(std::uint32_t hash, float dx, float dy, float dz) {
  const float weight = 0.6f - dx * dx - dy * dy - dz * dz;
  if (!(weight >= 0)) return 0;
  const std::uint32_t g = hash % 12;
  return Fourth(weight) * (kGradX[g] * dx + kGradY[g] * dy + kGradZ[g] * dz);
}

float SeededCorner(std::uint32_t seed, std::uint32_t a, std::uint32_t b, float dx, float dy) {
  const float weight = 0.5f - dx * dx - dy * dy;
  if (!(weight > 0)) return 0;
  auto hash = static_cast<std::int32_t>((a ^ b ^ seed) * 668265261u);
  hash ^= hash >> 15;
  const float u = hash & 1 ? -dx : dx, v = hash & 2 ? -dy : dy;
  return Fourth(weight) * (hash & 4 ? u + v * 2.4142137f : v + u * 2.4142137f);
}

#if defined(__x86_64__)

// Simplex3 on eight lanes, operation for operation.
namespace wide {

using Floats = float __attribute__((vector_size(32)));
using Ints = std::int32_t __attribute__((vector_size(32)));  // comparisons give -1 and 0

// Each entry holds its own byte and that of the next index above it, so that one read serves two corners.
struct Tables {
  std::array<std::int32_t, 256> shuffled, gradient;  // a gradient is three times two bits: x + 1, y + 1, z + 1

  Tables() {
    const auto packed = [](std::uint32_t i) {
      const std::uint32_t g = Shuffled(i) % 12;
      return static_cast<std::int32_t>((kGradX[g] + 1) + (kGradY[g] + 1) * 4 + (kGradZ[g] + 1) * 16);
    };
    for (std::uint32_t i = 0; i < 256; ++i) {
      shuffled[i] = static_cast<std::int32_t>(Shuffled(i) | Shuffled(i + 1) << 8);
      gradient[i] = packed(i) | packed(i + 1) << 8;
    }
  }
};

[[gnu::target("avx2")]] inline Ints Read(const std::array<std::int32_t, 256>& table, Ints index) {
  return Ints(_mm256_i32gather_epi32(table.data(), __m256i(index & 255), 4));
}

[[gnu::target("avx2")]] inline Floats ToFloats(Ints v) { return __builtin_convertvector(v, Floats); }

// A number out of range becomes 2^31, whose low byte is that of every float so large.
[[gnu::target("avx2")]] inline Ints LowByte(Floats whole) { return Ints(_mm256_cvttps_epi32(whole)) & 255; }

[[gnu::target("avx2")]] inline Floats Corner(Ints gradient, Floats dx, Floats dy, Floats dz) {
  const Floats weight = 0.6f - dx * dx - dy * dy - dz * dz;
  const Floats dot = ToFloats((gradient & 3) - 1) * dx + ToFloats((gradient >> 2 & 3) - 1) * dy +
                     ToFloats((gradient >> 4 & 3) - 1) * dz;
  return weight >= 0 ? (weight * weight) * (weight * weight) * dot : Floats{};
}

// Returns how many points it has done.
[[gnu::target("avx2")]] std::size_t Simplex3(const float* xs, const float* ys, const float* zs, std::span<float> out) {
  static const Tables tables;
  std::size_t done = 0;
  for (; done + 8 <= out.size(); done += 8) {
    const Floats x = _mm256_loadu_ps(xs + done), y = _mm256_loadu_ps(ys + done), z = _mm256_loadu_ps(zs + done);
    const Floats s = (x + y + z) * kSkew3;
    const Floats i = _mm256_floor_ps(x + s), j = _mm256_floor_ps(y + s), k = _mm256_floor_ps(z + s);
    const Floats t = (i + j + k) * kUnskew3;
    const Floats x0 = x - (i - t), y0 = y - (j - t), z0 = z - (k - t);
    const Ints i1 = (x0 >= y0) & (x0 >= z0), j1 = (y0 > x0) & (y0 > z0), k1 = (z0 > x0) & (z0 > y0);
    const Ints i2 = ~((x0 < y0) & (x0 < z0));
    const Ints j2 = ((x0 < y0) & (y0 < z0)) | ((y0 <= x0) & (z0 <= y0)) | ((x0 < y0) & (z0 < y0));
    const Ints k2 = (y0 < z0) | ((x0 < z0) & (z0 <= y0));

    const Ints ci = LowByte(i), cj = LowByte(j), planes = Read(tables.shuffled, LowByte(k));
    const Ints near = Read(tables.shuffled, planes + cj), far = Read(tables.shuffled, (planes >> 8) + cj);
    const Ints g0 = Read(tables.gradient, near + ci);
    const Ints g1 = Read(tables.gradient, ((k1 ? far : near) >> (j1 & 8)) + ci) >> (i1 & 8);
    const Ints g2 = Read(tables.gradient, ((k2 ? far : near) >> (j2 & 8)) + ci) >> (i2 & 8);
    const Ints g3 = Read(tables.gradient, (far >> 8) + ci) >> 8;

    const Floats sum =
        Corner(g0, x0, y0, z0) +
        Corner(g1, x0 + ToFloats(i1) + kUnskew3, y0 + ToFloats(j1) + kUnskew3, z0 + ToFloats(k1) + kUnskew3) +
        Corner(g2, x0 + ToFloats(i2) + kSkew3, y0 + ToFloats(j2) + kSkew3, z0 + ToFloats(k2) + kSkew3) +
        Corner(g3, x0 - 1 + 0.5f, y0 - 1 + 0.5f, z0 - 1 + 0.5f);
    _mm256_storeu_ps(out.data() + done, 32 * sum);
  }
  return done;
}

}  // namespace wide

#endif

}  // namespace

float ParticleNoise::Simplex1(float x) {
  if (!std::isfinite(x)) return 0;
  const float i = std::floor(x), x0 = x - i, x1 = x0 - 1;
  const float g0 = Gradient1(Shuffled(Cell(i)), x0), g1 = Gradient1(Shuffled(Cell(i) + 1), x1);
  return std::fma(Fourth(1 - x0 * x0), g0, Fourth(1 - x1 * x1) * g1) * 0.395f;
}

float ParticleNoise::Simplex2(float x, float y) {
  const float s = (x + y) * kSkew2, i = std::floor(x + s), j = std::floor(y + s), t = (i + j) * kUnskew2;
  const float x0 = x - (i - t), y0 = y - (j - t);
  const bool i1 = x0 > y0, j1 = !i1;
  const auto hash = [ci = Cell(i), cj = Cell(j)](bool a, bool b) { return Shuffled(ci + a + Shuffled(cj + b)); };
  return 45.23065f * (Corner2(hash(0, 0), x0, y0) + Corner2(hash(i1, j1), x0 - i1 + kUnskew2, y0 - j1 + kUnskew2) +
                      Corner2(hash(1, 1), x0 - 1 + 0.42264974f, y0 - 1 + 0.42264974f));
}

float ParticleNoise::Simplex3(float x, float y, float z) {
  const float s = (x + y + z) * kSkew3;
  const float i = std::floor(x + s), j = std::floor(y + s), k = std::floor(z + s), t = (i + j + k) * kUnskew3;
  const float x0 = x - (i - t), y0 = y - (j - t), z0 = z - (k - t);
  const bool i1 = x0 >= y0 && x0 >= z0, j1 = y0 > x0 && y0 > z0, k1 = z0 > x0 && z0 > y0;
  const bool i2 = !(x0 < y0 && x0 < z0);
  const bool j2 = (x0 < y0 && y0 < z0) || (y0 <= x0 && z0 <= y0) || (x0 < y0 && z0 < y0);
  const bool k2 = y0 < z0 || (x0 < z0 && z0 <= y0);
  const auto hash = [ci = Cell(i), cj = Cell(j), ck = Cell(k)](bool a, bool b, bool c) {
    return Shuffled(Shuffled(Shuffled(ck + c) + cj + b) + ci + a);
  };
  return 32 * (Corner3(hash(0, 0, 0), x0, y0, z0) +
               Corner3(hash(i1, j1, k1), x0 - i1 + kUnskew3, y0 - j1 + kUnskew3, z0 - k1 + kUnskew3) +
               Corner3(hash(i2, j2, k2), x0 - i2 + kSkew3, y0 - j2 + kSkew3, z0 - k2 + kSkew3) +
               Corner3(hash(1, 1, 1), x0 - 1 + 0.5f, y0 - 1 + 0.5f, z0 - 1 + 0.5f));
}

void ParticleNoise::Simplex3(std::span<const float> x, std::span<const float> y, std::span<const float> z,
                             std::span<float> noise) {
  std::size_t done = 0;
#if defined(__x86_64__)
  if (__builtin_cpu_supports("avx2")) done = wide::Simplex3(x.data(), y.data(), z.data(), noise);
#endif
  for (; done < noise.size(); ++done) noise[done] = Simplex3(x[done], y[done], z[done]);
}

float ParticleNoise::Fbm2(float x, float y, std::int32_t octaves) {
  float total = 0, norm = 0, amplitude = 1, frequency = 1;
  for (std::int32_t k = 0; k < octaves; ++k, frequency *= 2, amplitude /= 2) {
    total = std::fma(amplitude, Simplex2(frequency * x, frequency * y), total);
    norm += amplitude;
  }
  return octaves > 0 ? total / norm : 0;
}

float ParticleNoise::OpenSimplex2(std::int32_t seed, float x, float y) {
  constexpr std::uint32_t kPrimeX = 501125321, kPrimeY = 1136930381;
  const float s = (x + y) * kSkew2, i = std::floor(x + s), j = std::floor(y + s), t = (i + j) * kUnskew2;
  const float x0 = x - i + t, y0 = y - j + t;
  const std::uint32_t bits = static_cast<std::uint32_t>(seed), a = Cell(i) * kPrimeX, b = Cell(j) * kPrimeY;
  const float first = SeededCorner(bits, a, b, x0, y0);
  const float middle = y0 < x0 ? SeededCorner(bits, a + kPrimeX, b, x0 - 1 + kUnskew2, y0 + kUnskew2)
                               : SeededCorner(bits, a, b + kPrimeY, x0 + kUnskew2, y0 - 1 + kUnskew2);
  const float last = SeededCorner(bits, a + kPrimeX, b + kPrimeY, x0 - 0.57735026f, y0 - 0.57735026f);
  return (first + (last + middle)) * 38.283688f;
}

float ParticleNoise::OpenSimplex2Fbm(std::int32_t seed, float x, float y, std::int32_t octaves) {
  const auto count = static_cast<std::uint32_t>(std::max(octaves, 1));
  float norm = 0, amplitude = 1;
  for (std::uint32_t k = 0; k < count; ++k, amplitude /= 2) norm += amplitude;

  float total = 0, frequency = 1;
  amplitude = 1;
  for (std::uint32_t k = 0; k < count; ++k, frequency *= 2, amplitude /= 2) {
    const auto octaveSeed = static_cast<std::int32_t>(static_cast<std::uint32_t>(seed) + k);
    total = std::fma(OpenSimplex2(octaveSeed, x * frequency, y * frequency), amplitude / norm, total);
  }
  return total;
}

}  // namespace zadaradud
