#include "Runtime/ModelData/CopyVertices.h"

#include <algorithm>
#include <cstring>

namespace zadaradud {
namespace {

using Four = float __attribute__((vector_size(16)));

Four Lesser(Four a, Four b) { return a < b ? a : b; }
Four Greater(Four a, Four b) { return a > b ? a : b; }

void MeasureOneByOne(const float* vertices, std::size_t stride, std::size_t count, PointBox& box) {
  for (std::size_t i = 0; i < count; ++i, vertices += stride)
    if (const Vector3f point{vertices[0], vertices[1], vertices[2]}; AllFinite(point)) box.Widen({point, point});
}

// An even count of vertices, two at a time and without a branch. Reads four floats of each, so one must follow the last
// place. False, with the box left as it was, when some place may not be finite.
bool MeasureAtOnce(const float* vertices, std::size_t stride, std::size_t count, PointBox& box) {
  Four low = Four{} + PointBox::kFar, high = -low, sum{};
  for (std::size_t i = 0; i < count; i += 2, vertices += 2 * stride) {
    Four a, b;
    std::memcpy(&a, vertices, sizeof a);
    std::memcpy(&b, vertices + stride, sizeof b);
    low = Lesser(low, Lesser(a, b));
    high = Greater(high, Greater(a, b));
    sum += a + b;
  }
  if (!AllFinite(Vector3f{sum[0], sum[1], sum[2]})) return false;
  box.Widen({{low[0], low[1], low[2]}, {high[0], high[1], high[2]}});
  return true;
}

}  // namespace

void PointBox::Widen(const PointBox& other) {
  for (int axis = 0; axis < 3; ++axis) {
    low[axis] = std::min(low[axis], other.low[axis]);
    high[axis] = std::max(high[axis], other.high[axis]);
  }
}

PointBox CopyVertices(const std::byte* from, std::size_t stride, std::span<float> to) {
  constexpr std::size_t kBatch = 512;
  PointBox box;
  for (std::size_t done = 0; done < to.size(); done += kBatch * stride) {
    float* const batch = to.data() + done;
    const std::size_t count = std::min(kBatch, (to.size() - done) / stride);
    std::memcpy(batch, from + done * sizeof(float), count * stride * sizeof(float));
    if (stride < 3) continue;
    const std::size_t paired = (count - 1) / 2 * 2;
    const std::size_t measured = MeasureAtOnce(batch, stride, paired, box) ? paired : 0;
    MeasureOneByOne(batch + measured * stride, stride, count - measured, box);
  }
  return box;
}

}  // namespace zadaradud
