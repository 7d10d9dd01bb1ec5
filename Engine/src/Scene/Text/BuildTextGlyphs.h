#pragma once

#include "Scene/Text/TextGlyphBuild.h"

namespace zadaradud {

// Lays a text out and draws those of its glyphs that the shared atlases lack. That can take long, and builds run one at
// a time in the whole process: it is for the loading of a scene and for the text worker. Glyphs that can't be made are
// left out; without any font, boxes stand for the characters.
TextGlyphBuild BuildTextGlyphs(const TextLayerState& state);

}  // namespace zadaradud
