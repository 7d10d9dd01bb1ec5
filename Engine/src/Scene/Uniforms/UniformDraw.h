// One draw as its built-in uniforms see it. The steps of UpdateUniforms get it, work out the uniforms that the draw's
// shader declares, and hand them over.
#pragma once

#include <span>
#include <string_view>
#include <type_traits>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Uniforms/WPShaderValueData.h"
#include "Scene/WPUniformInfo.h"

namespace zadaradud {

class Scene;
class SceneCamera;
struct SceneMaterial;
struct UniformFrame;

struct UniformDraw {
  const Scene& scene;
  UniformFrame& frame;  // what it shares with the others
  const SceneNode& node;
  const SceneMaterial& material;
  const SceneCamera& camera;      // the one that the node names
  const WPShaderValueData* data;  // null for none
  const WPUniformInfo& info;      // what its shader declares
  const IShaderValueUpdater::SetUniform& set;
  ShaderValue& buffer;   // what is handed over lies in it, so that long values need no new memory
  bool readsBackground;  // a compose layer's pass: it shows what lies behind it, where that lies
  Vector3d parallax;     // how far the pointer moves it

  // The value may be a function that works it out; it is called only when the shader declares the uniform.
  template <class Value>
  void Send(BuiltIn uniform, const Value& value) const {
    if (!info.Has(uniform)) return;
    if constexpr (std::is_invocable_v<Value>)
      Set(UniformName(uniform), value());
    else
      Set(UniformName(uniform), value);
  }

  void Set(std::string_view name, std::span<const float> floats) const {
    buffer.Assign(floats);
    set(name, buffer);
  }
  void Set(std::string_view name, float value) const { Set(name, std::span(&value, 1)); }
  template <class T, int Rows, int Cols>
  void Set(std::string_view name, const linalg::Matrix<T, Rows, Cols>& m) const {
    buffer.Assign(m);
    set(name, buffer);
  }
};

// Hands over a group of uniforms.
using SendUniforms = void (*)(const UniformDraw&);

}  // namespace zadaradud
