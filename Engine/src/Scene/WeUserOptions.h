#pragma once

#include <string>

namespace zadaradud {

// The user's own choices for picture and playback. Sliders go from 0 to 100, and 50 changes nothing.
struct WeUserOptions {
  bool colorEnabled = false;
  float brightness = 50;
  float contrast = 50;
  float saturation = 50;
  float hueShift = 50;
  std::string imageFilter;  // file name of a colour lookup table; empty for none
  float filterStrength = 100;
  bool flipHorizontal = false;
  bool mouseParallax = true;
  float playbackRate = 100;  // percent, 10 to 200
};

}  // namespace zadaradud
