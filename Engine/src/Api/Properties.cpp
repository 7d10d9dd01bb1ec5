#include <cstdint>
#include <string>
#include <string_view>

#include "Api/PropertyTable.h"
#include "Api/SceneHandle.h"
#include "Scene/MetalRender/Surface/ScalingLayout.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

template <class Write>
int WriteProperty(tev_scene_zadaradud* scene, const char* name, PropertyKind kind, Write&& write) {
  return ReportFor(scene, [&] {
    if (IsEmpty(name)) return Fail("the property name is NULL or empty");
    if (const std::string fault = PropertyWriteFault(name, kind); !fault.empty()) return Fail(fault);
    return write();
  });
}

const char* Name(std::string_view name) {
  thread_local std::string buffer;
  try {
    buffer = name;
  } catch (...) {
    return "";
  }
  return buffer.c_str();
}

}  // namespace

int tev_scene_zadaradud_set_property_bool(tev_scene_zadaradud* scene, const char* name, bool value) {
  return WriteProperty(scene, name, PropertyKind::Boolean,
                       [&] { return Heard(scene->engine.setPropertyBool(name, value)); });
}

int tev_scene_zadaradud_set_property_int32(tev_scene_zadaradud* scene, const char* name, int32_t value) {
  return WriteProperty(scene, name, PropertyKind::Integer, [&] {
    if (std::string_view(name) == "scalingmode" && !ZadaradudScalingModeFromValue(value))
      return Fail("the scaling mode must be between 0 and 4");
    return Heard(scene->engine.setPropertyInt32(name, value));
  });
}

int tev_scene_zadaradud_set_property_float(tev_scene_zadaradud* scene, const char* name, float value) {
  return WriteProperty(scene, name, PropertyKind::Float,
                       [&] { return Heard(scene->engine.setPropertyFloat(name, value)); });
}

int tev_scene_zadaradud_set_property_string(tev_scene_zadaradud* scene, const char* name, const char* value) {
  return WriteProperty(scene, name, PropertyKind::String,
                       [&] { return Heard(scene->engine.setPropertyString(name, TextOrEmpty(value))); });
}

const char* tev_property_scaling_mode(void) { return Name("scalingmode"); }
const char* tev_property_scaling_factor(void) { return Name("scalingfactor"); }
const char* tev_property_horizontal_flip(void) { return Name("horizontal_flip"); }
const char* tev_property_audio_response_enabled(void) { return Name("audio_response_enabled"); }
const char* tev_property_media_integration_enabled(void) { return Name("media_integration_enabled"); }
const char* tev_property_force_shader_refresh(void) { return Name("force_shader_refresh"); }
const char* tev_property_project_property_override_json(void) { return Name("project_property_override_json"); }
const char* tev_property_project_property_reset(void) { return Name("project_property_reset"); }
const char* tev_property_project_property_preview_json(void) { return Name("project_property_preview_json"); }
