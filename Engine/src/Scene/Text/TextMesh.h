// The mesh of a text layer: its card, its glyphs and its colour glyphs, each with the material of the same number.
// Used by the thread that owns the scene.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "Scene/Text/TextGlyphBuild.h"

namespace zadaradud {

class SceneMesh;
struct SceneMaterial;

inline constexpr std::size_t kTextCardSlot = 0, kGlyphSlot = 1, kColorGlyphSlot = 2;
// x, y, the part, units per pixel of the atlas, s, t, and these two from the middle of the glyph's cell.
inline constexpr std::size_t kFloatsPerTextVertex = 8;

// A glyph from a distance field is drawn in parts, so that its outline and shadow cover no other letter. Each part is a
// quad of its own; a font shader that doesn't switch GLYPHPARTS on draws whole glyphs, and gets the first alone.
enum class GlyphPart : std::uint8_t { Letter = 0, Outline = 1, Shadow = 2 };

// Without materials and glyphs.
std::shared_ptr<SceneMesh> MakeTextLayerMesh(const TextLayerRenderBounds& card);

// For the materials in force: first all shadows, then all outlines, also those of emoji, then the letters. In place
// while the quads fit; the arrays grow and never shrink.
void WriteTextGlyphs(SceneMesh& mesh, const TextGlyphBuild& build);

// Moves the corners of a mesh's first quad. False when it has none.
bool RewriteCardQuad(SceneMesh& mesh, const TextLayerRenderBounds& bounds);

// Null for a slot that is empty or missing.
SceneMaterial* TextMaterialAt(const SceneMesh& mesh, std::size_t slot);

}  // namespace zadaradud
