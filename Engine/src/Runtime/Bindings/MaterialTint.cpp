#include "Runtime/Bindings/MaterialTint.h"

#include "Scene/SceneMaterial.h"

namespace zadaradud {

namespace {

void WriteTint(SceneMaterial& material) {
  ShaderValue& colour = material.constants["g_Color4"];
  const float alpha = colour.size() >= 4 ? colour[3] : 1;
  const Vector3f tint = material.tint * material.brightness;
  colour = {tint.x(), tint.y(), tint.z(), alpha};
}

}  // namespace

void ApplyMaterialAlpha(SceneMaterial& material, float alpha) {
  if (!material.ownUserAlpha) material.constants["g_UserAlpha"] = alpha;
  if (const auto own = material.constants.find("g_Alpha"); own != material.constants.end()) own->second = alpha;

  ShaderValue& colour = material.constants["g_Color4"];
  if (colour.size() >= 3)
    colour = {colour[0], colour[1], colour[2], alpha};
  else
    colour = {1, 1, 1, alpha};
}

void SetMaterialAlpha(SceneMaterial& material, float alpha) {
  material.constants["g_Alpha"] = alpha;
  ApplyMaterialAlpha(material, alpha);
}

void ApplyMaterialColor(SceneMaterial& material, const Vector3f& colour) {
  material.tint = colour;
  material.constants["g_Color"] = colour;
  WriteTint(material);
}

void ApplyMaterialBrightness(SceneMaterial& material, float brightness) {
  material.brightness = brightness;
  WriteTint(material);
}

}  // namespace zadaradud
