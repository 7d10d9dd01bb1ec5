// Looser readers than those of WPObjectSchema.h, for members of particles.
#pragma once

#include <array>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud::wpscene {

// Looks at a member, or at the "value" in it. The member must outlive the view.
class SettingView {
 public:
  explicit SettingView(const nlohmann::json& member);

  // A boolean, or whether a number isn't 0.
  void ReadFlag(bool& out) const;

  // A single number is all three components. What a text can't give, from there on, stays as it was.
  void ReadVec3(std::array<float, 3>& out) const;

 private:
  const nlohmann::json* value_;
};

}  // namespace zadaradud::wpscene
