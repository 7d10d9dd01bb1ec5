// Live values and user properties as scripts see them, and back.
#pragma once

#include <array>
#include <memory>

#include "Project/RuntimeScalarValue.h"
#include "Runtime/DynamicValue.h"
#include "Scripting/Engine/ScriptValue.h"

namespace zadaradud {

class ValueBridge {
 public:
  explicit ValueBridge(JSContext* js);  // whose vector classes are there; it outlives the bridge
  ~ValueBridge();
  ValueBridge(const ValueBridge&) = delete;
  ValueBridge& operator=(const ValueBridge&) = delete;

  // These two run no script code, and give the exception value when memory is full. degrees: three floats are angles,
  // which scripts see in degrees.
  JSValue ToJs(const DynamicValue& value, bool degrees) const;
  JSValue PropsToJs(const PropertyMap& properties) const;

  // In the form that the live value has now, as far as that makes sense. Null for what is no value. May run getters and
  // conversions of the script; what they throw is discarded.
  std::unique_ptr<DynamicValue> FromJs(JSValueConst value, DynamicValueType form, bool degrees) const;

 private:
  JSValue NewVector(int components, const Vector4d& values) const;
  Vector4d ReadVector(JSValueConst object, int components) const;

  JSContext* js_;
  std::array<ScriptValue, 3> vectorPrototypes_;  // for 2, 3 and 4 components
  std::array<JSAtom, 4> componentNames_;
};

inline bool IsVector(DynamicValueType type) {
  return type >= DynamicValueType::IVec4 && type <= DynamicValueType::Vec2;
}

}  // namespace zadaradud
