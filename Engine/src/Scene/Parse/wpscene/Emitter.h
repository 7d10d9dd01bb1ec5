#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>

namespace zadaradud::wpscene {

enum EmitterFlag : std::uint32_t {
  kOnePerStep = 1 << 1,
  kPeriodic = 1 << 2,
  kTakesColour = 1 << 16,
  kResamples = 1 << 17,
  kTakesLayerSpeed = 1 << 18,
  kRandomOffset = 1 << 19,
};

// Where, when and how fast new particles appear. Times are seconds.
struct Emitter {
  std::string name;  // its kind
  std::int32_t id = 0;
  std::uint32_t flags = 0;
  std::array<float, 3> directions{1, 1, 0};
  std::array<float, 3> distancemax{256, 256, 256};
  std::array<float, 3> distancemin{};
  std::array<float, 3> origin{};
  std::array<std::int32_t, 3> sign{};  // -1, 0 or 1
  std::array<float, 3> offsetmin{};
  std::array<float, 3> offsetmax{};
  float cone = 0;
  std::int32_t controlpoint = 0;  // 0 to 7

  float rate = 5;
  std::uint32_t instantaneous = 0;
  float speedmin = 0;
  float speedmax = 0;
  float delay = 0;
  float duration = 0;
  float minperiodicduration = 0;
  float maxperiodicduration = 0;
  float minperiodicdelay = 0;
  float maxperiodicdelay = 0;
  std::uint32_t maxtoemitperperiod = 0;

  std::uint32_t audioprocessingmode = 0;
  std::array<float, 2> audioprocessingbounds{0.8f, 1.0f};
  float audioprocessingexponent = 2;
  std::int32_t audioprocessingfrequencystart = 0;
  std::int32_t audioprocessingfrequencyend = 1;

  void FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
