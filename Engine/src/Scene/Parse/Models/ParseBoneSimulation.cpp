#include "Scene/Parse/Models/ParseBoneSimulation.h"

#include <algorithm>
#include <initializer_list>
#include <nlohmann/json.hpp>
#include <utility>

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

using enum BoneSimulation::Flag;
using wpscene::Member;

class SettingsReader {
 public:
  SettingsReader(const nlohmann::json& settings, BoneSimulation& bone) : settings_(settings), bone_(bone) {}

  bool Read() {
    Flags({{"ik", Ik}, {"ikce", IkAngleLimits}, {"r", Turns}, {"t", Moves}, {"se", SpringMode}, {"re", FreeMode}});
    if (bone_.Simulated() || bone_.Has(Ik)) {
      Flags({{"ge", Gravity}});
      Vector("gd", bone_.gravityDirection);
      Number("m", bone_.mass);
      Number("tf", bone_.translationDamping);
      bone_.Simulated() ? ReadSwinging() : ReadChainEnd();
    } else if (bone_.Has(IkAngleLimits)) {
      Number("ikrminl", bone_.ikAngleMin);
      Number("ikrmaxl", bone_.ikAngleMax);
    } else {
      bone_.flags = 0;
    }
    return bone_.flags != 0;
  }

 private:
  void ReadSwinging() {
    Number("rs", bone_.rotationStiffness);
    Number("ts", bone_.translationStiffness);
    Number("rf", bone_.rotationDamping);
    if (float percent = 0; Number("ri", percent)) bone_.rotationInertia = 1 - percent / 100;
    if (float percent = 0; Number("ti", percent)) bone_.translationInertia = 1 - percent / 100;
    if (Vector("tp", bone_.tipPoint)) bone_.tipLength = Norm(bone_.tipPoint) / 100;
    Number("tm", bone_.maxTranslation);
    Flags({{"la", AngleLimits}, {"lt", SpinLimit}});
    if (bone_.Has(AngleLimits)) {
      Vector("lamin", bone_.angleMin);
      Vector("lamax", bone_.angleMax);
    }
    if (bone_.Has(SpinLimit)) Number("ltmax", bone_.twistMax);
    Locks({"rax", "ray", "raz"}, LockedAngleX);
    Locks({"tax", "tay", "taz"}, LockedAxisX);
  }

  void ReadChainEnd() {
    const float share = bone_.translationDamping / 100;
    bone_.translationDamping = std::min(share * share, 1.0f);
    if (const nlohmann::json& depth = Member(settings_, "ikd"); depth.is_number())
      bone_.ikDepth = std::max(wpscene::ReadWholeNumber<std::int32_t>(depth).value_or(1), 1);
    Flags({{"ikg", IkGrounded}, {"ikr", IkAims}, {"ikse", IkStretches}, {"ikfe", IkFreeEnd}});
    if (bone_.Has(IkAims) && Number("ikrd", bone_.ikAimDistance))
      bone_.ikAimDistance = std::max(bone_.ikAimDistance, 1.0f);
  }

  void Flags(std::initializer_list<std::pair<const char*, std::uint32_t>> keys) {
    for (const auto& [key, flag] : keys)
      if (Member(settings_, key) == true) bone_.flags |= flag;
  }

  // The keys say which axes are free, and count only together.
  void Locks(std::initializer_list<const char*> keys, std::uint32_t flag) {
    if (!std::ranges::all_of(keys, [this](const char* key) { return Member(settings_, key).is_boolean(); })) return;
    for (const char* key : keys) {
      if (Member(settings_, key) == false) bone_.flags |= flag;
      flag <<= 1;
    }
  }

  bool Number(const char* key, float& out) const {
    const nlohmann::json& value = Member(settings_, key);
    if (value.is_number()) out = value.get<float>();
    return value.is_number();
  }

  bool Vector(const char* key, Vector3f& out) const {
    const nlohmann::json& value = Member(settings_, key);
    if (!value.is_string()) return false;
    std::string_view text = value.get_ref<const std::string&>();
    for (float& component : out.data)
      if (!wpscene::ParseNumberToken(wpscene::TakeToken(text, " "), component)) component = 0;
    return true;
  }

  const nlohmann::json& settings_;
  BoneSimulation& bone_;
};

}  // namespace

bool ParseBoneSimulation(std::string_view text, BoneSimulation& simulation) {
  simulation = {};
  nlohmann::json settings;
  return !text.empty() && wpscene::ParseBoundedJson(text, settings) && settings.is_object() &&
         SettingsReader(settings, simulation).Read();
}

}  // namespace zadaradud
