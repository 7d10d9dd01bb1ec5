#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace zadaradud {

enum class SceneIndexWidth : std::uint8_t { Bits16 = 0, Bits32 = 1 };

// The indices of one submesh, kept in 32-bit words; 16-bit indices lie two to a word, the first in the low half.
// The renderer uploads an array again when its revision changed, so writers that change indices in use renew it.
class SceneIndexArray {
 public:
  // Room for six indices per quad, none in use.
  explicit SceneIndexArray(std::size_t quads, SceneIndexWidth width = SceneIndexWidth::Bits16);
  // Words of packed 16-bit indices.
  explicit SceneIndexArray(std::span<const std::uint32_t> words);
  explicit SceneIndexArray(std::span<const std::uint16_t> indices);
  static SceneIndexArray FromUInt32(std::span<const std::uint32_t> indices);

  SceneIndexArray(SceneIndexArray&& other) noexcept;
  SceneIndexArray& operator=(SceneIndexArray&& other) noexcept;
  SceneIndexArray Copy() const;
  // Another array over the same storage, for submeshes that draw parts of one mesh.
  SceneIndexArray Share() const { return *this; }

  // Unique over all arrays and threads; never 0.
  static std::uint64_t NewRevision();

  std::size_t DrawIndexCount() const;

  std::span<const std::uint32_t> Data() const { return {data_.get(), capacity_}; }
  std::size_t Size() const { return size_; }          // words in use; never falls
  std::size_t Capacity() const { return capacity_; }  // words
  std::size_t ByteSize() const { return byteSize_; }  // bytes in use; never falls
  std::uint64_t Revision() const { return revision_; }
  SceneIndexWidth Width() const { return width_; }

  // For writers that fill the storage in place: write into Storage(), then say how many indices were written and are
  // to be drawn. changed tells whether indices that were in use before have new values.
  std::span<std::uint32_t> Storage() { return {data_.get(), capacity_}; }
  void SetUsed(std::size_t indices, bool changed);

  std::int64_t wordLimit = -1;   // caps the words drawn when indexCount is not set; -1 for none
  std::int64_t indexCount = -1;  // how many indices to draw; -1 for all

 private:
  SceneIndexArray(const SceneIndexArray&) = default;
  void Allocate(std::size_t words);

  std::shared_ptr<std::uint32_t[]> data_;
  std::size_t size_ = 0;
  std::size_t capacity_ = 0;
  std::size_t byteSize_ = 0;
  std::uint64_t revision_ = NewRevision();
  SceneIndexWidth width_ = SceneIndexWidth::Bits16;
};

}  // namespace zadaradud
