#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace zadaradud {

// What one vertex attribute holds. The renderer reads every type as so many 32-bit components.
enum class VertexType : std::uint32_t {
  Float1 = 0,
  Float2 = 1,
  Float3 = 2,
  Float4 = 3,
  UInt1 = 4,
  UInt2 = 5,
  UInt3 = 6,
  UInt4 = 7,
};

// Interleaved vertices of one submesh. All storage is allocated at construction and never grows: writes beyond it
// are refused. Written by one thread at a time, the scene's builder or, for dynamic meshes, the render thread.
class SceneVertexArray {
 public:
  struct SceneVertexAttribute {
    std::string name;
    VertexType type = VertexType::Float1;
    bool padToVec4 = false;  // takes four floats in the vertex whatever its type; the rest stay zero
  };

  struct SceneVertexAttributeOffset {
    SceneVertexAttribute attribute;
    std::size_t offset = 0;  // bytes from the start of the vertex
  };

  using AttributeOffsets = std::map<std::string, SceneVertexAttributeOffset, std::less<>>;

  SceneVertexArray(std::vector<SceneVertexAttribute> attributes, std::size_t vertexCount);
  SceneVertexArray(SceneVertexArray&& other) noexcept;
  SceneVertexArray& operator=(SceneVertexArray&& other) noexcept;
  // Another array over the same storage, for submeshes that draw parts of one mesh.
  SceneVertexArray Share() const { return *this; }

  static int TypeCount(VertexType type);
  static int RealAttributeSize(const SceneVertexAttribute& attribute);

  // Appends one vertex. src holds the attributes' own components one after another, without padding.
  bool AddVertex(const float* src);
  // Writes one attribute of consecutive vertices from the first one on.
  bool SetVertex(std::string_view name, std::span<const float> values);
  // Writes whole interleaved vertices from vertexIndex on.
  bool SetVertexs(std::size_t vertexIndex, std::span<const float> values);

  // Where each attribute lies, aliases included. Builds a map: look offsets up once per mesh, not per vertex.
  AttributeOffsets GetAttrOffsetMap() const;
  void AddAlias(std::string alias, std::string name) { aliases_.emplace_back(std::move(alias), std::move(name)); }

  // Named switches for those who draw the array; false until set.
  bool GetOption(std::string_view name) const;
  void SetOption(std::string_view name, bool value);

  const std::vector<SceneVertexAttribute>& Attributes() const { return attributes_; }
  std::size_t Stride() const { return stride_; }      // floats per vertex
  std::size_t Capacity() const { return capacity_; }  // floats
  std::size_t Size() const { return size_; }          // floats written so far; never falls
  std::size_t VertexCount() const { return stride_ == 0 ? 0 : size_ / stride_; }
  std::span<const float> Data() const { return {data_.get(), capacity_}; }

  // For writers that fill the storage in place: write into Storage(), then say how many floats are in use now.
  // Less than before leaves Size() alone and only limits what the renderer uploads, until the next write.
  std::span<float> Storage() { return {data_.get(), capacity_}; }
  void SetUsed(std::size_t floats);
  std::size_t UploadSize() const { return uploadLimit_.value_or(size_); }

 private:
  SceneVertexArray(const SceneVertexArray&) = default;

  std::vector<SceneVertexAttribute> attributes_;
  std::size_t stride_ = 0;
  std::size_t capacity_ = 0;
  std::size_t size_ = 0;
  std::optional<std::size_t> uploadLimit_;
  std::shared_ptr<float[]> data_;
  std::map<std::string, bool, std::less<>> options_;
  std::vector<std::pair<std::string, std::string>> aliases_;
};

}  // namespace zadaradud
