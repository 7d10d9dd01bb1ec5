#include "Scene/SceneIndexArray.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

namespace zadaradud {

SceneIndexArray::SceneIndexArray(std::size_t quads, SceneIndexWidth width) : width_(width) {
  std::size_t words = 0;
  const std::size_t wordsPerQuad = width == SceneIndexWidth::Bits32 ? 6 : 3;
  constexpr std::size_t limit = std::size_t{1} << 62;
  if (!__builtin_mul_overflow(quads, wordsPerQuad, &words) && words < limit) Allocate(words);
}

SceneIndexArray::SceneIndexArray(std::span<const std::uint32_t> words) {
  Allocate(words.size());
  std::copy(words.begin(), words.end(), data_.get());
  size_ = words.size();
  byteSize_ = words.size_bytes();
}

SceneIndexArray::SceneIndexArray(std::span<const std::uint16_t> indices) {
  Allocate((indices.size() + 1) / 2);
  if (!indices.empty()) std::memcpy(data_.get(), indices.data(), indices.size_bytes());
  size_ = capacity_;
  byteSize_ = indices.size_bytes();
  indexCount = static_cast<std::int64_t>(indices.size());
}

SceneIndexArray SceneIndexArray::FromUInt32(std::span<const std::uint32_t> indices) {
  SceneIndexArray array(indices);
  array.width_ = SceneIndexWidth::Bits32;
  array.indexCount = static_cast<std::int64_t>(indices.size());
  return array;
}

SceneIndexArray::SceneIndexArray(SceneIndexArray&& other) noexcept { *this = std::move(other); }

SceneIndexArray& SceneIndexArray::operator=(SceneIndexArray&& other) noexcept {
  if (this == &other) return *this;
  wordLimit = std::exchange(other.wordLimit, -1);
  indexCount = std::exchange(other.indexCount, -1);
  data_ = std::move(other.data_);
  size_ = std::exchange(other.size_, 0);
  capacity_ = std::exchange(other.capacity_, 0);
  byteSize_ = std::exchange(other.byteSize_, 0);
  revision_ = std::exchange(other.revision_, NewRevision());
  width_ = other.width_;
  return *this;
}

SceneIndexArray SceneIndexArray::Copy() const {
  SceneIndexArray copy(std::size_t{0}, width_);
  copy.Allocate(capacity_);
  std::copy_n(data_.get(), capacity_, copy.data_.get());
  copy.size_ = size_;
  copy.byteSize_ = byteSize_;
  copy.wordLimit = wordLimit;
  copy.indexCount = indexCount;
  return copy;
}

std::uint64_t SceneIndexArray::NewRevision() {
  static std::atomic<std::uint64_t> next{1};
  return next.fetch_add(1, std::memory_order_relaxed);
}

std::size_t SceneIndexArray::DrawIndexCount() const {
  const std::size_t perWord = width_ == SceneIndexWidth::Bits32 ? 1 : 2;
  if (indexCount >= 0) return std::min(size_ * perWord, static_cast<std::size_t>(indexCount));
  const std::size_t words = wordLimit >= 0 ? std::min(size_, static_cast<std::size_t>(wordLimit)) : size_;
  return perWord == 1 ? words : words * 2 / 3 * 3;  // two to a word, so a last half word must not make a triangle
}

void SceneIndexArray::SetUsed(std::size_t indices, bool changed) {
  const bool wide = width_ == SceneIndexWidth::Bits32;
  const std::size_t words = std::min(wide ? indices : (indices + 1) / 2, capacity_);
  if (changed && byteSize_ != 0) revision_ = NewRevision();
  size_ = std::max(size_, words);
  byteSize_ = std::max(byteSize_, std::min(indices * (wide ? 4 : 2), capacity_ * 4));
  wordLimit = static_cast<std::int64_t>(words);
  indexCount = static_cast<std::int64_t>(indices);
}

void SceneIndexArray::Allocate(std::size_t words) {
  if (words != 0) data_ = std::make_unique<std::uint32_t[]>(words);
  capacity_ = words;
}

}  // namespace zadaradud
