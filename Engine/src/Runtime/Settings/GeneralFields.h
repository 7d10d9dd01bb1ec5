// The general settings that scripts may read and write, by name. A value of any kind travels as one float or three.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

#include "Shader/ShaderValue.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}

struct GeneralField {
  using Record = wpscene::WPSceneGeneral;
  using Bool = bool Record::*;
  using Float = float Record::*;
  using Int = std::int32_t Record::*;
  using Vec3 = std::array<float, 3> Record::*;

  std::string_view name;
  std::variant<Bool, Float, Int, Vec3> member;

  template <class Kind>
  bool Is() const {
    return std::holds_alternative<Kind>(member);
  }
  bool Accepts(std::span<const float> values) const;  // as many as it has, and all finite
  ShaderValue Read(const Record& record) const;
  void Store(Record& record, std::span<const float> values) const;  // what it doesn't accept changes nothing
};

std::span<const GeneralField> GeneralFields();
const GeneralField* FindGeneralField(std::string_view name);  // null for none

// Towards zero, and no further than the type reaches.
std::int32_t WholeNumberOf(float value);

}  // namespace zadaradud
