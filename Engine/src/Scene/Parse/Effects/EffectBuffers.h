// The render targets that an effect draws into between its passes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Parse/wpscene/WPImageEffect.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

struct ParseContext;

// A pair of targets that a layer's effects take turns to read and write. Every layer has its own.
struct PingPong {
  explicit PingPong(std::string_view chainKey);
  std::string read;  // what effects call "previous"
  std::string write;
};

std::string PingPongName(std::string_view prefix, std::string_view key);

// Where an effect stands, for the names and sizes of its buffers.
struct EffectPlace {
  std::int32_t layerId = 0;
  std::size_t position = 0;  // among the layer's effects
  Vector2i layerSize;        // in pixels
  bool fullscreen = false;   // buffers follow the size of the output
  bool unique = false;       // shares no buffer with other layers, whatever the effect says
};

struct EffectBuffers {
  StringMap<std::string> targets;    // by the name that the effect's passes and commands use
  std::vector<std::string> inOrder;  // as the effect lists them
};

// Adds the targets to the scene.
EffectBuffers MakeEffectBuffers(ParseContext& ctx, const wpscene::WPImageEffect& effect, const EffectPlace& place,
                                const PingPong& pictures);

std::string EffectBufferName(const std::string& name, std::int32_t layerId, std::size_t position);

// Nothing for a buffer that takes its size from the layer alone.
std::optional<Vector2i> FixedEffectFboExtent(const wpscene::WPEffectFbo& buffer, float layerWidth, float layerHeight);

// Whether the buffer's contents must outlive the frame, seen from a pass on.
bool EffectReadsBeforeWriting(const wpscene::WPImageEffect& effect, std::string_view buffer, std::size_t startPass);

}  // namespace zadaradud
