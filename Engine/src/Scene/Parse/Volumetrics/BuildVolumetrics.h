// The glow of point and spot lights in the air. Each light gathers its glow into a small buffer, along the rays that
// cross its volume; the buffer is blurred and added to the picture.
#pragma once

namespace zadaradud {

struct ParseContext;

// Replaces the scene's glows by those of the lights that are shown now. Comes after the shadows are planned and the
// output has its depth. False when a material does not load; the scene is as before then.
bool BuildVolumetrics(ParseContext& ctx);

// Lets the scene repeat that while it runs, when its lights have changed.
void InstallVolumetrics(ParseContext& ctx);

}  // namespace zadaradud
