#include "Scene/Parse/Models/MdlCursor.h"

#include <array>
#include <cmath>

namespace zadaradud {

std::string MdlCursor::Text() {
  const std::byte* const start = file_.data() + position_;
  const void* const end = left() == 0 ? nullptr : std::memchr(start, 0, left());
  if (!end) {
    Fail();
    return {};
  }
  const std::size_t length = static_cast<const std::byte*>(end) - start;
  return {reinterpret_cast<const char*>(Take(length + 1)), length};
}

bool MdlCursor::ReadMatrix(Matrix4f& matrix) {
  matrix = Matrix4f::Identity();
  const auto values = Read<std::array<float, 16>>();
  if (!ok_) return false;
  for (int column = 0; column < 4; ++column)
    for (int row = 0; row < 3; ++row) {
      const float value = values[column * 4 + row];
      if (!std::isfinite(value)) return false;
      matrix(row, column) = value;
    }
  return true;
}

}  // namespace zadaradud
