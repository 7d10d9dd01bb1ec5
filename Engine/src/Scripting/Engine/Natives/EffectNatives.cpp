#include <cmath>

#include "Runtime/Layers/EffectObjects.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

EffectObjects& Effects(NativeCall& c) { return *c.scene.effects; }

// The elements of an array that has at least one and no more than the buffer holds; otherwise none.
std::span<const float> Floats(NativeCall& c, std::size_t argument, std::span<float> buffer) {
  const double length = c.Length(argument).value_or(0);
  if (length > static_cast<double>(buffer.size())) return {};
  buffer = buffer.first(static_cast<std::size_t>(length));
  for (std::uint32_t i = 0; i < buffer.size(); ++i) {
    const double number = c.Element(argument, i).value_or(0);
    buffer[i] = std::isfinite(number) ? static_cast<float>(number) : 0;
  }
  return buffer;
}

JSValue EffectAt(NativeCall& c) {
  const std::int32_t position = c.Index(1);
  return c.Answer(position >= 0 ? Effects(c).LayerEffectReference(c.Key(), position) : std::string());
}

JSValue MaterialConstant(NativeCall& c) {
  const double position = c.Number(1);
  if (position < 0) return Nothing();
  const std::vector<float> values = Effects(c).EffectMaterialConstant(c.Text(0), Truncated(position), c.Text(2));
  return values.empty() ? Nothing() : c.Answer(values);
}

JSValue SetMaterialConstant(NativeCall& c) {
  std::array<float, 16> buffer;
  const std::span<const float> values = Floats(c, 3, buffer);
  const std::int32_t position = c.Index(1);
  return c.Answer(!values.empty() && position >= 0 &&
                  Effects(c).SetEffectMaterialConstant(c.Text(0), position, c.Text(2), values));
}

JSValue SetMaterialProperty(NativeCall& c) {
  std::array<float, 4> buffer;
  const std::span<const float> values = Floats(c, 2, buffer);
  return c.Answer(!values.empty() && Effects(c).SetEffectMaterialProperty(c.Text(0), c.Text(1), values, c.Flag(3)));
}

constexpr Native kNatives[] = {
    {"effectCount", [](NativeCall& c) { return c.Answer(Effects(c).LayerEffectCount(c.Key())); }},
    {"effectAt", EffectAt},
    {"effectByName", [](NativeCall& c) { return c.Answer(Effects(c).LayerEffectReferenceByName(c.Key(), c.Text(1))); }},
    {"effectExists", [](NativeCall& c) { return c.Answer(Effects(c).HasEffectObject(c.Text(0))); }},
    {"effectName", [](NativeCall& c) { return c.Answer(Effects(c).EffectObjectName(c.Text(0))); }},
    {"effectVisible", [](NativeCall& c) { return c.Answer(Effects(c).EffectObjectVisible(c.Text(0))); }},
    {"setEffectVisible",
     [](NativeCall& c) { return Nothing(Effects(c).SetEffectObjectVisible(c.Text(0), c.Flag(1))); }},
    {"effectMaterialCount", [](NativeCall& c) { return c.Answer(Effects(c).EffectMaterialCount(c.Text(0))); }},
    {"effectMaterialByName",
     [](NativeCall& c) { return c.Answer(Effects(c).EffectMaterialIndexByName(c.Text(0), c.Text(1))); }},
    {"materialConstant", MaterialConstant},
    {"setMaterialConstant", SetMaterialConstant},
    {"setMaterialProperty", SetMaterialProperty},
    {"executeMaterialFunction",
     [](NativeCall& c) { return c.Answer(Effects(c).RunEffectFunction(c.Text(0), c.Text(1))); }},
};

}  // namespace

std::span<const Native> EffectNatives() { return kNatives; }

}  // namespace zadaradud
