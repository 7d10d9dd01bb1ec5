#include "Runtime/Settings/GeneralFields.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Scene/Parse/wpscene/WPSceneGeneral.h"

namespace zadaradud {
namespace {

using Record = GeneralField::Record;

constexpr GeneralField kFields[] = {
    {"bloom", &Record::bloom},
    {"bloomstrength", &Record::bloomstrength},
    {"bloomthreshold", &Record::bloomthreshold},
    {"clearenabled", &Record::clearenabled},
    {"clearcolor", &Record::clearcolor},
    {"ambientcolor", &Record::ambientcolor},
    {"skylightcolor", &Record::skylightcolor},
    {"fov", &Record::fov},
    {"nearz", &Record::nearz},
    {"farz", &Record::farz},
    {"camerafade", &Record::camerafade},
    {"camerashake", &Record::camerashake},
    {"camerashakespeed", &Record::camerashakespeed},
    {"camerashakeamplitude", &Record::camerashakeamplitude},
    {"camerashakeroughness", &Record::camerashakeroughness},
    {"cameraparallax", &Record::cameraparallax},
    {"cameraparallaxamount", &Record::cameraparallaxamount},
    {"cameraparallaxdelay", &Record::cameraparallaxdelay},
    {"cameraparallaxmouseinfluence", &Record::cameraparallaxmouseinfluence},
    {"hdr", &Record::hdr},
    {"fogdistance", &Record::fogdistance},
    {"fogheight", &Record::fogheight},
    {"perspectiveoverridefov", &Record::perspectiveoverridefov},
    {"zoom", &Record::zoom},
    {"transparentsorting", &Record::transparentsorting},
    {"customsortorder", &Record::customsortorder},
    {"bloomtint", &Record::bloomtint},
    {"bloomhdrstrength", &Record::bloomhdrstrength},
    {"bloomhdrthreshold", &Record::bloomhdrthreshold},
    {"bloomhdrscatter", &Record::bloomhdrscatter},
    {"bloomhdrfeather", &Record::bloomhdrfeather},
    {"bloomhdriterations", &Record::bloomhdriterations},
    {"fogdistancecolor", &Record::fogdistancecolor},
    {"fogheightcolor", &Record::fogheightcolor},
    {"fogdistancestart", &Record::fogdistancestart},
    {"fogdistanceend", &Record::fogdistanceend},
    {"fogdistancestartdensity", &Record::fogdistancestartdensity},
    {"fogdistanceenddensity", &Record::fogdistanceenddensity},
    {"fogheightstart", &Record::fogheightstart},
    {"fogheightend", &Record::fogheightend},
    {"fogheightstartdensity", &Record::fogheightstartdensity},
    {"fogheightenddensity", &Record::fogheightenddensity},
    {"windenabled", &Record::windenabled},
    {"winddirection", &Record::winddirection},
    {"windstrength", &Record::windstrength},
    {"gravitydirection", &Record::gravitydirection},
    {"gravitystrength", &Record::gravitystrength},
};

ShaderValue AsFloats(float value) { return value; }
ShaderValue AsFloats(bool value) { return value ? 1.0f : 0.0f; }
ShaderValue AsFloats(std::int32_t value) { return static_cast<float>(value); }
ShaderValue AsFloats(const std::array<float, 3>& value) { return ShaderValue(value); }

void Assign(float& field, std::span<const float> values) { field = values[0]; }
void Assign(bool& field, std::span<const float> values) { field = values[0] != 0; }
void Assign(std::int32_t& field, std::span<const float> values) { field = WholeNumberOf(values[0]); }
void Assign(std::array<float, 3>& field, std::span<const float> values) { std::ranges::copy(values, field.begin()); }

}  // namespace

std::int32_t WholeNumberOf(float value) {
  using Limits = std::numeric_limits<std::int32_t>;
  return static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

bool GeneralField::Accepts(std::span<const float> values) const {
  return values.size() == (Is<Vec3>() ? 3 : 1) && std::ranges::all_of(values, [](float v) { return std::isfinite(v); });
}

ShaderValue GeneralField::Read(const Record& record) const {
  return std::visit([&](auto field) { return AsFloats(record.*field); }, member);
}

void GeneralField::Store(Record& record, std::span<const float> values) const {
  if (Accepts(values)) std::visit([&](auto field) { Assign(record.*field, values); }, member);
}

std::span<const GeneralField> GeneralFields() { return kFields; }

const GeneralField* FindGeneralField(std::string_view name) {
  const auto found = std::ranges::find(kFields, name, &GeneralField::name);
  return found == std::end(kFields) ? nullptr : found;
}

}  // namespace zadaradud
