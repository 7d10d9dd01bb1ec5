// Sets a layer's text in the fonts of a chain, inside g_freetype_mutex. With an empty chain every character is a box.
#pragma once

#include <vector>

#include "Scene/Text/Lines/LineRun.h"
#include "Scene/Text/TextLayerLayout.h"

namespace zadaradud {

class FaceChain;

struct TypesetLines {
  std::vector<LineRun> lines;
  TextBlock block;
  TextLayerLayout layout;
};

TypesetLines TypesetText(const TextLayerState& state, FaceChain& chain);

}  // namespace zadaradud
