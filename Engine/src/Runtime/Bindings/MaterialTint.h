// Writes a layer's colour, alpha and brightness to the constants by which shaders know them.
#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

struct SceneMaterial;

void ApplyMaterialAlpha(SceneMaterial& material, float alpha);
void SetMaterialAlpha(SceneMaterial& material, float alpha);  // also gives it "g_Alpha" if it has none
void ApplyMaterialColor(SceneMaterial& material, const Vector3f& colour);
void ApplyMaterialBrightness(SceneMaterial& material, float brightness);

}  // namespace zadaradud
