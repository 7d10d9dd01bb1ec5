#pragma once

#include <string>

#include "Scene/SpriteAnimation.h"
#include "Scene/TextureFormat.h"

namespace zadaradud {

// A texture file that some material of the scene reads.
struct SceneTexture {
  std::string name;
  TextureSample sample;
  bool isClip = false;          // the texture shows a video
  std::string clipPath;         // host path of a loose clip
  bool spriteAnimated = false;  // a sprite sheet that has frames
  SpriteAnimation sprite;
};

}  // namespace zadaradud
