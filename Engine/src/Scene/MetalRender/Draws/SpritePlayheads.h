// Where the sprite sheets of a scene stand between one render graph and the next. Each draw plays its own copy of a
// sheet; without this, every new graph would start them all again. Render thread.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>

#include "Scene/MetalRender/Draws/PreparedPass.h"

namespace zadaradud::metal {

class SpritePlayheads {
 public:
  // Notes where the draws stand. That of a hidden layer waits for as long as its material lives.
  void keep(std::span<const PreparedPass> passes);
  // Lets the sheets of a new draw go on from there.
  void resume(PreparedPass& pass) const;

 private:
  struct Kept {
    SpriteAnimation::Playhead sceneClock, ownClock;
    std::uint64_t commandSerial;
    std::size_t frameCount;
  };
  using BySlot = std::map<std::uint64_t, Kept>;

  std::map<std::weak_ptr<const SceneMaterial>, BySlot, std::owner_less<>> kept_;
};

}  // namespace zadaradud::metal
