// The pass that draws the user's own colour sliders and colour lookup table.
#pragma once

#include <string>

namespace zadaradud {

class Scene;
struct ParseContext;
struct WeUserOptions;

// Which parts of the pass the options need. Another shape takes a scene that is loaded anew.
struct ColourPassShape {
  bool adjusts = false;  // the sliders change something
  std::string filter;    // the lookup table; empty for none

  friend bool operator==(const ColourPassShape&, const ColourPassShape&) = default;
};
ColourPassShape ColourPassShapeOf(const WeUserOptions& options);

// Adds the pass when it changes anything. Without its material the picture stays as the scene draws it.
void AddColourOptions(ParseContext& ctx, const WeUserOptions& options);

// Brings the pass, if the scene has it, to options of the same shape.
void UpdateColourOptions(const Scene& scene, const WeUserOptions& options);

}  // namespace zadaradud
