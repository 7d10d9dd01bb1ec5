// Blend shapes: which a puppet has, how strongly a layer shows them, and what its shaders are told.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "Shader/ShaderValue.h"

namespace zadaradud {

struct PuppetMorphShapeInfo {
  std::string name;
  // For shaders that let a bone bound the shape.
  std::uint32_t bone = 0;
  std::uint8_t ruleFlags = 0;
  std::array<float, 2> ruleValues{-1, 0};
};

struct PuppetMorphMeshInfo {
  float sectionValue = 0;  // what the deltas are shares of
  std::uint32_t vertexCount = 0;
  bool modifiers = false;  // its shapes have bones and rules
  std::vector<PuppetMorphShapeInfo> shapes;
};

// A shader blends up to 11 shapes of a mesh, the strongest first.
struct PuppetMorphUniforms {
  ShaderValue morphOffsets;        // how many shapes, then where each begins
  ShaderValue morphWeights;        // the mesh's own value, then the weight of each shape
  ShaderValue morphBoneTransform;  // for each shape the way into its bone's space; empty without modifiers
  ShaderValue morphBoneRules;
};

// Of one layer.
struct PuppetMorphState {
  struct Mesh {
    Mesh(const PuppetMorphMeshInfo& info, bool withModifiers);

    void SetWeight(std::size_t shape, float weight);
    // The weight holds, whatever the animations say, until the overrides are dropped.
    void Override(std::uint32_t shape, float weight);
    const PuppetMorphUniforms& Uniforms(const PuppetMorphMeshInfo& info, std::span<const Matrix4f> modelBones);

    std::vector<float> weights;
    std::vector<std::uint8_t> active;  // shaders hear of the shape
    std::vector<std::pair<std::uint32_t, float>> overrides;
    PuppetMorphUniforms uniforms;
    bool dirty = true;  // the uniforms are out of date
  };

  static constexpr float kSmallestWeight = 0x1p-23f;  // that makes a shape active

  std::vector<Mesh> meshes;  // empty for a layer without shapes
};

}  // namespace zadaradud
