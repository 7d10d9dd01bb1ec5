#include "Scene/SceneVertexArray.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace zadaradud {

SceneVertexArray::SceneVertexArray(std::vector<SceneVertexAttribute> attributes, std::size_t vertexCount)
    : attributes_(std::move(attributes)) {
  for (const SceneVertexAttribute& attribute : attributes_) stride_ += RealAttributeSize(attribute);
  std::size_t floats = 0;
  constexpr std::size_t limit = std::size_t{1} << 62;
  if (__builtin_mul_overflow(vertexCount, stride_, &floats) || floats == 0 || floats >= limit) return;
  // Large blocks come from the system as zeros, and calloc then doesn't go over them once more.
  data_.reset(static_cast<float*>(std::calloc(floats, sizeof(float))), std::free);
  if (!data_) throw std::bad_alloc();
  capacity_ = floats;
}

SceneVertexArray::SceneVertexArray(SceneVertexArray&& other) noexcept { *this = std::move(other); }

SceneVertexArray& SceneVertexArray::operator=(SceneVertexArray&& other) noexcept {
  if (this == &other) return *this;
  attributes_ = std::exchange(other.attributes_, {});
  stride_ = std::exchange(other.stride_, 0);
  capacity_ = std::exchange(other.capacity_, 0);
  size_ = std::exchange(other.size_, 0);
  uploadLimit_ = std::exchange(other.uploadLimit_, std::nullopt);
  data_ = std::move(other.data_);
  options_ = std::exchange(other.options_, {});
  aliases_ = std::exchange(other.aliases_, {});
  return *this;
}

int SceneVertexArray::TypeCount(VertexType type) {
  const auto t = static_cast<std::uint32_t>(type);
  return t < 8 ? static_cast<int>(t % 4) + 1 : 1;
}

int SceneVertexArray::RealAttributeSize(const SceneVertexAttribute& attribute) {
  return attribute.padToVec4 ? 4 : TypeCount(attribute.type);
}

bool SceneVertexArray::AddVertex(const float* src) {
  if (stride_ == 0 || size_ > capacity_ || capacity_ - size_ < stride_) return false;
  float* out = data_.get() + size_;
  std::fill_n(out, stride_, 0.0f);
  for (const SceneVertexAttribute& attribute : attributes_) {
    const int count = TypeCount(attribute.type);
    std::copy_n(src, count, out);
    src += count;
    out += RealAttributeSize(attribute);
  }
  size_ += stride_;
  uploadLimit_.reset();
  return true;
}

bool SceneVertexArray::SetVertex(std::string_view name, std::span<const float> values) {
  std::size_t offset = 0, running = 0, count = 0;
  for (const SceneVertexAttribute& attribute : attributes_) {
    if (attribute.name == name) {
      offset = running;
      count = TypeCount(attribute.type);
    }
    running += RealAttributeSize(attribute);
  }
  if (count == 0) return false;
  const std::size_t vertices = values.size() / count;
  if (vertices > capacity_ / stride_) return false;
  for (std::size_t i = 0; i < vertices; ++i)
    std::copy_n(values.data() + i * count, count, data_.get() + i * stride_ + offset);
  size_ = std::max(size_, vertices * stride_);
  uploadLimit_.reset();
  return true;
}

bool SceneVertexArray::SetVertexs(std::size_t vertexIndex, std::span<const float> values) {
  if (values.empty()) return true;
  std::size_t begin = 0, end = 0;
  if (__builtin_mul_overflow(vertexIndex, stride_, &begin) || __builtin_add_overflow(begin, values.size(), &end) ||
      end > capacity_)
    return false;
  std::copy_n(values.data(), values.size(), data_.get() + begin);
  size_ = std::max(size_, end);
  uploadLimit_.reset();
  return true;
}

void SceneVertexArray::SetUsed(std::size_t floats) {
  floats = std::min(floats, capacity_);
  size_ = std::max(size_, floats);
  uploadLimit_ = floats;
}

SceneVertexArray::AttributeOffsets SceneVertexArray::GetAttrOffsetMap() const {
  AttributeOffsets offsets;
  std::size_t floats = 0;
  for (const SceneVertexAttribute& attribute : attributes_) {
    offsets.insert_or_assign(attribute.name, SceneVertexAttributeOffset{attribute, floats * sizeof(float)});
    floats += RealAttributeSize(attribute);
  }
  for (const auto& [alias, name] : aliases_) {
    const auto target = offsets.find(name);
    if (target == offsets.end() || offsets.contains(alias)) continue;
    SceneVertexAttributeOffset entry = target->second;
    entry.attribute.name = alias;
    offsets.emplace(alias, std::move(entry));
  }
  return offsets;
}

bool SceneVertexArray::GetOption(std::string_view name) const {
  const auto it = options_.find(name);
  return it != options_.end() && it->second;
}

void SceneVertexArray::SetOption(std::string_view name, bool value) {
  options_.insert_or_assign(std::string(name), value);
}

}  // namespace zadaradud
