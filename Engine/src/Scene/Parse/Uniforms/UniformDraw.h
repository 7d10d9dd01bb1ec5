// One draw as its built-in uniforms see it, and what they share in a frame. The parts of UpdateUniforms are free
// functions that get it, work out the uniforms that the draw's shader declares, and hand them over.
#pragma once

#include <array>
#include <cstdint>
#include <type_traits>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Parse/Uniforms/WPShaderValueData.h"
#include "Scene/Parse/Uniforms/WPUniformInfo.h"

namespace zadaradud {

class Scene;
class SceneCamera;
struct SceneMaterial;

// Changes at the start of a frame, or when the output does.
struct UniformFrameState {
  double dayFraction = 0;  // the local time of day
  Vector2f pointer{0.5f, 0.5f}, lastPointer{0.5f, 0.5f};
  Vector2f smoothedPointer{0.5f, 0.5f};  // what parallax follows
  std::uint32_t buttons = 0, lastButtons = 0;
  std::array<std::int32_t, 2> screenSize{1920, 1080};
  Vector2f texelSize{1.0f / 1920, 1.0f / 1080};
};

ShaderValue PointerStateValue(const UniformFrameState& frame);

struct UniformDraw {
  const Scene& scene;
  const SceneNode& node;
  const SceneMaterial& material;
  const SceneCamera& camera;      // the one that the node names
  const WPShaderValueData* data;  // null for none
  const WPUniformInfo& info;
  const IShaderValueUpdater::SetUniform& set;
  bool readsBackground;  // a compose layer's pass: it shows what lies behind it, where that lies
  bool inScene;          // drawn into the scene's picture, not into an effect's

  // The value may be a function that works it out; it is called only when the shader declares the uniform.
  template <class Value>
  void Send(BuiltIn uniform, const Value& value) const {
    if (!info.Has(uniform)) return;
    if constexpr (std::is_invocable_v<Value>)
      set(UniformName(uniform), ToShaderValue(value()));
    else
      set(UniformName(uniform), ToShaderValue(value));
  }

 private:
  static ShaderValue ToShaderValue(const Matrix4d& m) { return ShaderValue::fromMatrix(m); }
  static ShaderValue ToShaderValue(const Vector3d& v) { return v.Cast<float>(); }
  static const ShaderValue& ToShaderValue(const ShaderValue& v) { return v; }
};

}  // namespace zadaradud
