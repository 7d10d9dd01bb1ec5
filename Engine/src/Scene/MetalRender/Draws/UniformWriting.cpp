#include "Scene/MetalRender/Draws/UniformWriting.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TextureUniforms.h"

namespace zadaradud::metal {
namespace {

// Shaders keep a matrix of two rows as one of four, so each of its columns takes 16 bytes; values hold two floats a
// column. 0 for everything else.
std::uint32_t TwoRowColumns(const MetalUniformMember& member) {
  const std::uint32_t columns = member.elementCount / 2;
  const std::uint32_t elementBytes = member.arrayCount != 0 ? member.arrayStride : member.size;
  return columns >= 2 && member.elementCount == 2 * columns && elementBytes == 16 * columns ? columns : 0;
}

// Writes values into one draw's block, by name. Values are floats whatever the member is, and one that is longer than
// its member runs on into those behind it: materials count on both.
class UniformWriter {
 public:
  UniformWriter(const MetalShaderReflection& reflection, std::vector<UniformWriteSlot>& slots, std::byte* block,
                std::string& error)
      : reflection_(reflection),
        slots_(slots),
        block_(block),
        size_(reflection.uniformBlocks.front().size),
        error_(error) {}

  void write(std::string_view name, const ShaderValue& value) {
    const UniformWriteSlot& slot = nextSlot(name);
    if (!slot.found) return;
    const MetalUniformMember& member = slot.member;
    const std::size_t bytes = value.size() * sizeof(float);
    if (slot.isBones && (member.arrayStride < 64 || bytes != std::size_t{64} * member.arrayCount || bytes == 0)) {
      if (error_.empty()) error_ = "a puppet's bone count does not match its shader";
      return;
    }

    const std::size_t elements = std::max(member.arrayCount, 1u);
    if (slot.twoRowColumns != 0 && value.size() == 2 * slot.twoRowColumns * elements)
      writeEvery(16, 2 * sizeof(float), slot.twoRowColumns * elements, member.offset, value);
    else if (member.arrayCount != 0 && bytes >= elements && bytes % elements == 0 &&
             member.arrayStride >= bytes / elements)
      writeEvery(member.arrayStride, bytes / elements, elements, member.offset, value);
    else if (member.offset + bytes <= size_)
      value.CopyTo(block_ + member.offset);
    else if (member.offset < size_)
      std::memcpy(block_ + member.offset, value.data(), size_ - member.offset);
  }

 private:
  const UniformWriteSlot& nextSlot(std::string_view name) {
    if (position_ == slots_.size()) slots_.emplace_back();
    UniformWriteSlot& slot = slots_[position_++];
    if (slot.name == name) return slot;
    const MetalUniformMember* const member = reflection_.member(name);
    slot.name = name;
    slot.found = member != nullptr;
    slot.isBones = name == "g_Bones";
    slot.member = member ? *member : MetalUniformMember{};
    slot.twoRowColumns = TwoRowColumns(slot.member);
    return slot;
  }

  // Leaves out elements that would end beyond the block.
  void writeEvery(std::size_t stride, std::size_t bytes, std::size_t count, std::size_t offset,
                  const ShaderValue& value) {
    const auto* from = reinterpret_cast<const std::byte*>(value.data());
    for (std::size_t i = 0; i < count && offset + bytes <= size_; ++i, from += bytes, offset += stride)
      std::memcpy(block_ + offset, from, bytes);
  }

  const MetalShaderReflection& reflection_;
  std::vector<UniformWriteSlot>& slots_;
  std::byte* const block_;
  const std::size_t size_;
  std::string& error_;
  std::size_t position_ = 0;
};

// The updater reads the camera from the node and the scene, and a pass may want others than theirs.
class CameraOfPass {
 public:
  CameraOfPass(Scene& scene, const ScenePassDescription& description, PreparedPass& pass)
      : scene_(scene),
        node_(*description.node),
        pass_(pass),
        sceneCamera_(scene.mainCamera),
        ownCamera_(description.camera.empty()) {
    if (!ownCamera_) node_.camera.swap(pass_.camera);
    if (description.reflectionCamera && scene.reflection.camera) scene.mainCamera = scene.reflection.camera.get();
  }
  ~CameraOfPass() {
    if (!ownCamera_) node_.camera.swap(pass_.camera);
    scene_.mainCamera = sceneCamera_;
  }
  CameraOfPass(const CameraOfPass&) = delete;
  CameraOfPass& operator=(const CameraOfPass&) = delete;

 private:
  Scene& scene_;
  SceneNode& node_;
  PreparedPass& pass_;
  SceneCamera* const sceneCamera_;
  const bool ownCamera_;
};

void WritePlaneConstants(UniformWriter& writer, const VideoPlaneDraw& draw) {
  const video::YuvColorParams& yuv = draw.planes->yuvParams;
  const auto& [matrix, offset, width, height] = draw.planes->display;
  writer.write(draw.rangeUniformName, {yuv.lumaOffset, yuv.lumaScale, yuv.chromaOffset, yuv.chromaScale});
  writer.write(draw.matrixUniformName, {yuv.crToR, yuv.cbToG, yuv.crToG, yuv.cbToB});
  writer.write(draw.uvTransformUniformName, {matrix[0], matrix[1], matrix[2], matrix[3]});
  writer.write(draw.uvOffsetUniformName, {offset[0], offset[1]});
}

using Size = std::array<std::uint32_t, 2>;

// Of textures whose size is known only while the scene runs. The updater knows all others.
std::optional<Size> RunningSize(const ScenePassDescription& description, std::size_t slot,
                                const SceneTextures& textures, const MetalVideoTextures& videos) {
  const auto& cookie = textures.lightCookie().texture;
  if ((description.lightCookieSlots >> slot & 1) && cookie) return Size{cookie->desc().width, cookie->desc().height};
  const std::string& name = description.textures[slot];
  return !name.empty() && videos.owns(name) ? videos.frameSize(name) : std::nullopt;
}

void WriteSlotSizes(UniformWriter& writer, const ScenePassDescription& description, const SceneTextures& textures,
                    const MetalVideoTextures& videos) {
  const std::size_t slots = std::min(description.textures.size(), kTextureSlots);
  for (std::size_t slot = 0; slot < slots; ++slot) {
    const std::optional<Size> size = RunningSize(description, slot, textures, videos);
    if (!size) continue;
    const auto width = static_cast<float>((*size)[0]), height = static_cast<float>((*size)[1]);
    writer.write(TextureUniforms(slot).resolution, {width, height, width, height});
    if (width != 0 && height != 0) writer.write(TextureUniforms(slot).texel, {1 / width, 1 / height, width, height});
  }
}

}  // namespace

void WriteUniforms(Scene& scene, const ScenePassDescription& description, PreparedPass& pass,
                   const SceneTextures& textures, const MetalVideoTextures& videos, std::byte* block,
                   std::string& error) {
  VideoPlaneDraw* const planeDraw = pass.drawsVideoPlanes ? pass.videoPlane.get() : nullptr;
  const MetalShaderReflection& reflection = planeDraw ? planeDraw->reflection : *pass.reflection;
  if (reflection.uniformBlocks.empty()) return;
  const SceneMesh* const mesh = description.node->mesh.get();
  if (!mesh || description.materialIndex >= mesh->materials.size()) return;
  const SceneMaterial* const material = mesh->materials[description.materialIndex].get();
  if (!material) return;

  UniformWriter writer(reflection, planeDraw ? planeDraw->uniformSlots : pass.uniformSlots, block, error);
  if (material->shader) {
    for (const auto& [name, value] : material->shader->defaultUniforms) writer.write(name, value);
  }
  for (const auto& [name, value] : material->constants) writer.write(name, value);
  if (planeDraw) WritePlaneConstants(writer, *planeDraw);
  if (!scene.shaderValueUpdater) return;
  {
    const CameraOfPass camera(scene, description, pass);
    scene.shaderValueUpdater->UpdateUniforms(
        description.node, description.materialIndex, pass.spriteAnimations,
        [&writer](std::string_view name, const ShaderValue& value) { writer.write(name, value); });
  }
  WriteSlotSizes(writer, description, textures, videos);
}

}  // namespace zadaradud::metal
