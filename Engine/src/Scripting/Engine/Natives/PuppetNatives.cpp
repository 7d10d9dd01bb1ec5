#include "Runtime/Layers/PuppetLayers.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

constexpr double kMostAnimationLayers = 1024;  // of one puppet: they lie outside the memory of scripts

PuppetLayers& Puppets(NativeCall& c) { return *c.scene.puppets; }

JSValue Puppet(NativeCall& c) {
  return c.Answer(Puppets(c).PuppetAnimationControl(c.Key(), c.Text(1), c.Text(2),
                                                    c.Given(3) ? std::optional(c.Number(3)) : std::nullopt, c.Flag(4)));
}

JSValue PuppetCreate(NativeCall& c) {
  const std::string_view layer = c.Key(), animation = c.Text(2), options = c.Text(3);
  if (Puppets(c).PuppetAnimationControl(layer, "", "layerCount", std::nullopt, false) >= kMostAnimationLayers)
    return c.Answer(-1);
  return c.Answer(Puppets(c).CreatePuppetAnimationLayer(layer, c.Flag(1), animation, options, c.Flag(4)));
}

// The third argument, as a name or a number.
std::int32_t BoneOf(NativeCall& c, std::string_view layer) {
  if (JS_IsString(c[2])) return Puppets(c).PuppetBoneIndex(layer, c.Text(2));
  const double bone = c.Number(2);
  return bone >= -2147483648.0 && bone <= 2147483647 ? Truncated(bone) : -1;
}

std::int32_t ShapeOf(NativeCall& c, std::string_view layer) {
  if (JS_IsString(c[2])) return Puppets(c).PuppetBlendShapeIndex(layer, c.Text(2));
  return JS_IsNumber(c[2]) ? c.Index(2) : -1;
}

// Out of the array that is the fourth argument.
template <class Numbers>
Numbers ElementsFrom(NativeCall& c, std::uint32_t element) {
  Numbers numbers;
  for (double& number : numbers.data) number = c.Element(3, element++).value_or(0);
  return numbers;
}

bool SetBone(NativeCall& c, std::string_view layer, PuppetBoneSpace space) {
  return JS_IsArray(c[3]) &&
         Puppets(c).SetPuppetBoneTransform(layer, BoneOf(c, layer), space, ElementsFrom<Matrix4d>(c, 0));
}

bool SetShapeWeight(NativeCall& c, std::string_view layer) {
  const std::optional<double> weight = c.Element(3, 0);
  return weight && Puppets(c).SetPuppetBlendShapeWeight(layer, ShapeOf(c, layer), static_cast<float>(*weight));
}

JSValue Bone(NativeCall& c) {
  using enum PuppetBoneSpace;
  if (!c.HasScene()) return JS_NULL;
  PuppetLayers& puppets = Puppets(c);
  const std::string_view layer = c.Key(), operation = c.Text(1);
  const bool named = JS_IsString(c[2]);

  if (operation == "count") return c.Answer(puppets.PuppetBoneCount(layer));
  if (operation == "index") return c.Answer(named ? BoneOf(c, layer) : -1);
  if (operation == "parent") return c.Answer(puppets.PuppetBoneParentIndex(layer, BoneOf(c, layer)));
  if (operation == "world") return c.Answer(puppets.PuppetBoneTransform(layer, BoneOf(c, layer), World), JS_NULL);
  if (operation == "local") return c.Answer(puppets.PuppetBoneTransform(layer, BoneOf(c, layer), Local), JS_NULL);
  if (operation == "setWorld") return c.Answer(SetBone(c, layer, World));
  if (operation == "setLocal") return c.Answer(SetBone(c, layer, Local));
  if (operation == "impulse")
    return c.Answer(puppets.ApplyPuppetBoneImpulse(layer, BoneOf(c, layer), ElementsFrom<Vector3d>(c, 0),
                                                   ElementsFrom<Vector3d>(c, 3)));
  if (operation == "reset")
    return c.Answer(puppets.ResetPuppetBoneSimulation(layer, c.Given(2) ? BoneOf(c, layer) : -1));
  if (operation == "shapeIndex") return c.Answer(named ? ShapeOf(c, layer) : -1);
  if (operation == "shapeWeight") return c.Answer(puppets.PuppetBlendShapeWeight(layer, ShapeOf(c, layer)).value_or(0));
  if (operation == "setShapeWeight") return c.Answer(SetShapeWeight(c, layer));
  return JS_NULL;
}

constexpr Native kNatives[] = {
    {"puppet", Puppet},
    {"puppetName",
     [](NativeCall& c) { return c.Answer(Puppets(c).PuppetAnimationLayerName(c.Key(), c.Text(1), c.Flag(2))); }},
    {"puppetCreate", PuppetCreate},
    {"bone", Bone},
};

}  // namespace

std::span<const Native> PuppetNatives() { return kNatives; }

}  // namespace zadaradud
