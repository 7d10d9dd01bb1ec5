// The mesh of a text layer: its card, its glyphs and its colour glyphs, each with the material of the same number.
// Used by the thread that owns the scene.
#pragma once

#include <cstddef>
#include <memory>
#include <span>

#include "Scene/Text/TextGlyphBuild.h"

namespace zadaradud {

class SceneMesh;
struct SceneMaterial;

inline constexpr std::size_t kTextCardSlot = 0, kGlyphSlot = 1, kColorGlyphSlot = 2;
inline constexpr std::size_t kFloatsPerTextVertex = 8;  // x, y, 0, 0, s, t, 0, 0

// Without materials.
std::shared_ptr<SceneMesh> MakeTextLayerMesh(const TextLayerRenderBounds& card, const TextGlyphBuild& build);

// In place while the quads fit; the arrays grow and never shrink. Does nothing for a submesh that isn't there.
void WriteTextGlyphSubmesh(SceneMesh& mesh, std::size_t index, std::span<const TextGlyphQuad> quads);

// Moves the corners of a mesh's first quad. False when it has none.
bool RewriteCardQuad(SceneMesh& mesh, const TextLayerRenderBounds& bounds);

// Null for a slot that is empty or missing.
SceneMaterial* TextMaterialAt(const SceneMesh& mesh, std::size_t slot);

}  // namespace zadaradud
