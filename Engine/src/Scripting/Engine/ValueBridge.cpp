#include "Scripting/Engine/ValueBridge.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

#include "Platform/Dispatch/Numbers.h"

namespace zadaradud {
namespace {

using enum DynamicValueType;

constexpr double kDegreesPerRadian = 180 / std::numbers::pi, kRadiansPerDegree = std::numbers::pi / 180;

// A slider's 0.1, and not 0.10000000149: scripts compare such numbers, and show them.
double AsWritten(float number) {
  if (!std::isfinite(number) || std::trunc(number) == number) return number;
  return *dispatch::readNumber(dispatch::writeNumber(number));
}

int Components(DynamicValueType vector) {
  return vector == Vec2 || vector == IVec2 ? 2 : vector == Vec3 || vector == IVec3 ? 3 : 4;
}

int ToInteger(double number) {
  return std::isfinite(number) ? static_cast<int>(std::clamp(number, -2147483648.0, 2147483647.0)) : 0;
}

template <class T>
std::unique_ptr<DynamicValue> Make(T value) {
  return std::make_unique<DynamicValue>(std::move(value));
}

std::unique_ptr<DynamicValue> MakeVector(const Vector4d& v, DynamicValueType form, bool degrees) {
  const Vector4f f = (degrees && form == Vec3 ? v * kRadiansPerDegree : v).Cast<float>();
  switch (form) {
    case IVec2:
      return Make(Vector2i{ToInteger(v[0]), ToInteger(v[1])});
    case IVec3:
      return Make(Vector3i{ToInteger(v[0]), ToInteger(v[1]), ToInteger(v[2])});
    case IVec4:
      return Make(Vector4i{ToInteger(v[0]), ToInteger(v[1]), ToInteger(v[2]), ToInteger(v[3])});
    case Vec2:
      return Make(Vector2f{f[0], f[1]});
    case Vec4:
      return Make(f);
    default:
      return Make(Vector3f{f[0], f[1], f[2]});
  }
}

// "1, 2 3": from the first piece that is no number on, all are 0.
Vector4d ParseVector(std::string_view text) {
  Vector4d vector;
  for (double& component : vector.data) {
    text.remove_prefix(std::min(text.find_first_not_of("\t\n ,"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), component);
    if (error == std::errc::invalid_argument) break;
    if (!std::isfinite(component)) component = 0;
    text.remove_prefix(end - text.data());
  }
  return vector;
}

}  // namespace

ValueBridge::ValueBridge(JSContext* js)
    : js_(js), componentNames_{JS_NewAtom(js, "x"), JS_NewAtom(js, "y"), JS_NewAtom(js, "z"), JS_NewAtom(js, "w")} {
  const ScriptValue global(js, JS_GetGlobalObject(js));
  const auto prototypeOf = [&](const char* name) { return global.Member(name).Member("prototype"); };
  vectorPrototypes_ = {prototypeOf("__WEVec2"), prototypeOf("__WEVec3"), prototypeOf("__WEVec4")};
}

ValueBridge::~ValueBridge() {
  for (const JSAtom name : componentNames_) JS_FreeAtom(js_, name);
}

// What the constructor would make, at a fraction of the cost of calling it.
JSValue ValueBridge::NewVector(int components, const Vector4d& values) const {
  ScriptValue vector(js_, JS_NewObjectProto(js_, vectorPrototypes_[components - 2].get()));
  if (vector.IsException()) return JS_EXCEPTION;
  for (int i = 0; i < components; ++i)
    if (JS_DefinePropertyValue(js_, vector.get(), componentNames_[i], JS_NewFloat64(js_, values[i]), JS_PROP_C_W_E) < 0)
      return JS_EXCEPTION;
  return vector.Release();
}

JSValue ValueBridge::ToJs(const DynamicValue& value, bool degrees) const {
  switch (const DynamicValueType type = value.getType()) {
    case IVec2:
    case IVec3:
    case IVec4:
      return NewVector(Components(type), value.getIVec4().Cast<double>());
    case Vec2:
    case Vec3:
    case Vec4:
      return NewVector(Components(type),
                       value.getVec4().Cast<double>() * (degrees && type == Vec3 ? kDegreesPerRadian : 1));
    case Float:
      return JS_NewFloat64(js_, AsWritten(value.getFloat()));
    case Int:
      return JS_NewInt32(js_, value.getInt());
    case Bool:
      return JS_NewBool(js_, value.getBool());
    case String:
      return NewText(js_, value.getString());
    default:
      return JS_NULL;
  }
}

JSValue ValueBridge::PropsToJs(const PropertyMap& properties) const {
  using Kind = RuntimeScalarValue::Kind;
  ScriptValue object(js_, JS_NewObject(js_));
  if (object.IsException()) return JS_EXCEPTION;
  for (const auto& [name, property] : properties) {
    const JSValue value = property.kind == Kind::Bool     ? JS_NewBool(js_, property.truth)
                          : property.kind == Kind::Number ? JS_NewFloat64(js_, AsWritten(property.number))
                                                          : NewText(js_, property.text);
    if (JS_IsException(value) || JS_DefinePropertyValueStr(js_, object.get(), name.c_str(), value, JS_PROP_C_W_E) < 0)
      return JS_EXCEPTION;
  }
  return object.Release();
}

Vector4d ValueBridge::ReadVector(JSValueConst object, int components) const {
  Vector4d vector;
  for (int i = 0; i < components; ++i) {
    const ScriptValue component(js_, JS_GetProperty(js_, object, componentNames_[i]));
    if (JS_IsNumber(component.get()))
      JS_ToFloat64(js_, &vector[i], component.get());
    else if (component.IsException())
      DiscardException(js_);
  }
  return vector;
}

std::unique_ptr<DynamicValue> ValueBridge::FromJs(JSValueConst value, DynamicValueType form, bool degrees) const {
  if (JS_IsBool(value)) return Make(JS_ToBool(js_, value) != 0);
  if (JS_IsUndefined(value)) return nullptr;

  if (JS_IsObject(value) && !JS_IsFunction(js_, value)) {
    if (form == Bool) return nullptr;
    if (!IsVector(form)) form = Vec3;
    return MakeVector(ReadVector(value, Components(form)), form, degrees);
  }

  if (JS_IsString(value)) {
    std::optional<std::string> text = ToText(js_, value, kLongestScriptText);
    if (!text) return nullptr;
    return IsVector(form) ? MakeVector(ParseVector(*text), form, degrees) : Make(std::move(*text));
  }

  const std::optional<double> number = ToNumber(js_, value);
  if (!number) return nullptr;
  if (IsVector(form)) return MakeVector({*number, *number, *number, *number}, form, degrees);
  const bool whole = std::trunc(*number) == *number && std::abs(*number) <= 2147483647;
  return whole && form != Float ? Make(static_cast<int>(*number)) : Make(static_cast<float>(*number));
}

}  // namespace zadaradud
