#pragma once

#include <cstdint>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

// One frame of a sprite sheet: a parallelogram within one of the texture's pictures.
struct SpriteFrame {
  std::int32_t imageIndex = 0;  // the picture that the frame shows; negative for none
  float frameTime = 0;          // seconds
  float x = 0, y = 0;           // origin, as a share of the picture's width and height
  float uLength = 0;            // lengths of the two edges, in texels
  float vLength = 0;
  float aspect = 1;              // vLength / uLength
  float uAxisX = 0, uAxisY = 0;  // first edge, as a share of the picture's width and height
  float vAxisX = 0, vAxisY = 0;  // second edge
};

// A sprite sheet with its playback. Copied by value into everything that plays it on its own.
struct SpriteAnimation {
  struct Playhead {
    std::int64_t frame = 0;
    double timeLeft = 0;  // seconds until the next frame
  };

  Playhead sceneClock;
  Playhead ownClock;         // leaves the scene's clock once a script controls the layer's animation
  double totalDuration = 0;  // seconds
  std::vector<SpriteFrame> frames;
  std::uint64_t commandSerial = 0;  // the last of the layer's commands that was carried out here

  // Moves the playheads on by their steps and gives the frame to draw: the own clock's.
  SpriteFrame Present(double sceneStep, bool scriptControlled, double ownStep);
};

}  // namespace zadaradud
