#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Scene/MetalRender/Draws/DrawProofs.h"
#include "Scene/MetalRender/Draws/ShaderReflection.h"
#include "Scene/MetalRender/GpuContext.h"
#include "Scene/SceneMesh.h"
#include "Scene/SpriteAnimation.h"
#include "Utils/StringMap.h"

namespace zadaradud {
struct SceneMetalProgram;
}

namespace zadaradud::metal {

// Places in the argument tables of the two stages; -1 where a stage has none.
struct StageIndices {
  std::int32_t vertex = -1, fragment = -1;
};

// Where a texture slot of a draw is bound, and what the shader expects there.
struct MetalRenderTextureSlotBinding {
  StageIndices texture, sampler;
  MetalDescriptorBinding::Image image = MetalDescriptorBinding::Image::D2;
  bool comparison = false;
};

// A remembered uniform: the writes of a draw come in the same order in every frame.
struct UniformWriteSlot {
  std::string name;
  bool found = false;  // the shader has it
  bool isBones = false;
  std::uint32_t twoRowColumns = 0;  // of a matrix whose columns of two numbers lie 16 bytes apart; else 0
  MetalUniformMember member;
};

// A mesh in GPU memory. Draws of the same mesh may share it.
struct DrawGeometry {
  // One per vertex array. What never changes has the same buffer in both slots.
  std::vector<PerFrameSlot<gpu::Buffer>> vertices;
  PerFrameSlot<gpu::Buffer> indices;  // none without indices to draw
  bool indexed = false;
  bool dynamicVertices = false, dynamicIndices = false;  // uploaded again while the scene runs

  // What each slot holds of a mesh that changes.
  struct IndexSlotContent {
    std::uint64_t revision = 0;
    std::size_t bytes = 0;
  };
  std::array<std::uint64_t, kFrameSlots> uploadedRevisions{};  // of the mesh; 0 is never taken as uploaded
  std::array<IndexSlotContent, kFrameSlots> indexContents{};

  // The shape that its draws were prepared for.
  struct VertexArrayShape {
    std::size_t stride = 0, capacity = 0;  // in bytes
    std::vector<SceneVertexArray::SceneVertexAttribute> attributes;
  };
  std::vector<VertexArrayShape> shapes;  // by vertex array
  std::size_t indexCapacity = 0;         // in bytes

  std::shared_ptr<const void> owner;  // of a geometry that several draws share: keeps the mesh that it was made of
  // Of one that never changes and is one draw's own: it may outlive its graph.
  std::optional<std::uint64_t> contentHash;
};

struct VideoPlaneDraw;
enum class VideoPlaneState : std::uint8_t { None, Requested, Installed, Unavailable };

// Everything about a draw that is decided before its first frame. Its place in the list is that of its description.
struct PreparedPass {
  gpu::Ref<gpu::RenderPipeline> pipeline;  // none: the pass draws nothing
  std::map<std::uint32_t, gpu::Ref<gpu::RenderPipeline>> pipelinesBySampleCount;
  gpu::Ref<gpu::DepthState> depthState;  // none only where the pass has no depth attachment
  bool depthTest = false;

  std::shared_ptr<const SceneMetalProgram> program;
  std::shared_ptr<const MetalShaderReflection> reflection;  // of the program, and shared by all its draws
  std::weak_ptr<const SceneMaterial> material;

  StageIndices uniformBuffer;
  std::uint32_t uniformLength = 0;  // 0: the program has no uniforms
  std::uint32_t uniformOffset = 0;  // in the frame's buffer
  std::vector<UniformWriteSlot> uniformSlots;
  std::string camera;  // changes places with the node's while the uniforms are written; "" for the node's own

  std::vector<MetalRenderTextureSlotBinding> textureSlots;
  StringMap<StageIndices> unknownTextures;                    // by names that no material can fill: they read as zeros
  std::vector<gpu::Ref<gpu::Sampler>> samplers;               // by texture slot
  std::map<std::uint64_t, SpriteAnimation> spriteAnimations;  // by texture slot
  bool skipsUnproducedSlot = false;  // the shader wants a texture that nothing in the scene makes; not drawn

  std::shared_ptr<VideoPlaneDraw> videoPlane;  // null until it is installed
  VideoPlaneState videoPlaneState = VideoPlaneState::None;

  gpu::Ref<const gpu::VertexDesc> vertices;  // with a layout for each vertex array
  std::shared_ptr<DrawGeometry> geometry;
  bool dynamicGeometry = false;   // uploaded again while the scene runs
  std::uint32_t vertexCount = 0;  // of a draw without indices
  std::uint32_t indexCount = 0;
  bool wideIndices = false;  // 32 bits, else 16
  std::vector<SceneMesh::DrawRange> drawRanges;

  std::optional<PlacedQuad> quad;
  std::optional<OverwriteProof> overwriteProof;
  std::optional<NoopProof> noopProof;
  bool drawsVideoPlanes = false;  // in this frame, with another program than the one that the proofs are about
};

// Of a sprite sheet that may have several pictures; -1 for none.
inline std::int32_t ShownPicture(const SpriteAnimation& animation) {
  const auto frame = static_cast<std::size_t>(animation.ownClock.frame);
  return frame < animation.frames.size() ? animation.frames[frame].imageIndex : -1;
}

}  // namespace zadaradud::metal
