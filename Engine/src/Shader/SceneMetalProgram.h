#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Shader/WPShaderInfo.h"

namespace zadaradud {

enum class MetalSlotKind : std::uint8_t { Buffer = 0, Texture = 1, Sampler = 2 };

// Where a resource of a shader is bound.
struct SceneMetalBinding {
  std::string name;
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  MetalSlotKind kind = MetalSlotKind::Buffer;
  std::uint32_t slot = 0;
};

struct SceneMetalStage {
  bool fragment = false;  // else vertex
  std::string source;     // Metal text; keys and hashes are taken from it
  std::string entryPoint;
  std::string languageVersion;
  std::vector<SceneMetalBinding> bindings;
  std::vector<std::uint32_t> spirv;  // the same stage, as the GPU layer takes it
};

// What compiling a program a second time takes, so that it samples a video's two planes itself.
struct SceneMetalVariantInputs {
  std::string sceneId;
  std::string shaderName;
  std::vector<WPShaderUnit> units;
  WPShaderInfo info;
  std::vector<WPShaderTexInfo> textureInfos;
  std::map<std::string, std::optional<std::string>, std::less<>> includes;  // as the first compile read them
  std::uint32_t planeSlot = 0;
};

struct SceneMetalVideoPlaneVariant {
  std::vector<SceneMetalStage> stages;
  std::string reflection;
  std::uint32_t planeSlot = 0;
  std::string error;  // empty when it can be used
};

enum class SceneMetalVariantState : std::uint8_t { Idle = 0, Queued = 1, Ready = 2, Failed = 3 };

// A translated program. Shared and never changed, but for its variant, which a background thread may add.
struct SceneMetalProgram {
  std::vector<SceneMetalStage> stages;
  std::string reflection;  // the translator's reflection document
  std::string error;       // empty when the program can be used

  std::shared_ptr<const SceneMetalVariantInputs> variantInputs;  // null: there is no such variant
  mutable std::mutex variantMutex;                               // guards the two below
  mutable SceneMetalVariantState variantState = SceneMetalVariantState::Idle;
  mutable std::shared_ptr<const SceneMetalVideoPlaneVariant> variant;
};

}  // namespace zadaradud
