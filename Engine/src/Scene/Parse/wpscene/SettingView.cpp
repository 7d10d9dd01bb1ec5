#include "Scene/Parse/wpscene/SettingView.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

#include "Platform/Dispatch/Numbers.h"

namespace zadaradud::wpscene {

using nlohmann::json;

SettingView::SettingView(const json& member) : value_(&member) {
  if (!member.is_object()) return;
  if (const auto inner = member.find("value"); inner != member.end()) value_ = &*inner;
}

void SettingView::ReadFlag(bool& out) const {
  if (value_->is_boolean()) out = value_->get<bool>();
  if (value_->is_number()) out = value_->get<double>() != 0;
}

void SettingView::ReadVec3(std::array<float, 3>& out) const {
  if (value_->is_number()) out.fill(value_->get<float>());
  if (value_->is_array() && value_->size() >= 3) {
    const json &x = (*value_)[0], &y = (*value_)[1], &z = (*value_)[2];
    if (x.is_number() && y.is_number() && z.is_number()) out = {x.get<float>(), y.get<float>(), z.get<float>()};
  }
  if (value_->is_string()) {
    std::string_view text = value_->get_ref<const std::string&>();
    for (float& component : out) {
      const auto number = dispatch::takeNumber<float>(text);
      if (!number || !std::isfinite(*number)) return;
      component = *number;
    }
  }
}

}  // namespace zadaradud::wpscene
