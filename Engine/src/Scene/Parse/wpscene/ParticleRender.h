#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>

namespace zadaradud::wpscene {

// How particles are drawn. What ends in Setting is the member as written, for live binding.
struct ParticleRender {
  std::string name;              // its kind; see IsRope and IsTrail
  std::uint8_t orientation = 1;  // 2 upright, 3 fixed
  std::array<float, 3> axis{0, 1, 0};
  std::uint8_t flags = 0;
  bool fadealpha = false;
  bool fadesize = false;
  float length = 0.05f;
  float maxlength = 10;
  float minlength = 0;
  float subdivision = 4;
  float segments = 4;
  float uvscale = 1;
  bool uvscrolling = false;
  bool uvsmoothing = false;
  nlohmann::json uvscaleSetting, uvscrollingSetting, uvsmoothingSetting;

  bool IsRope() const { return name.starts_with("rope"); }
  bool IsTrail() const { return name.ends_with("trail"); }

  void FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
