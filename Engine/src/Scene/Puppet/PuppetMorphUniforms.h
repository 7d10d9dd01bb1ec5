#pragma once

#include "Shader/ShaderValue.h"

namespace zadaradud {

// What a shader needs to blend the shapes of a puppet's mesh.
struct PuppetMorphUniforms {
  ShaderValue morphOffsets;        // how many shapes, then where each begins
  ShaderValue morphWeights;        // the mesh's own value, then the weight of each shape
  ShaderValue morphBoneTransform;  // a matrix per shape; empty when no bone moves with them
  ShaderValue morphBoneRules;
};

}  // namespace zadaradud
