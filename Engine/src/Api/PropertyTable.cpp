#include "Api/PropertyTable.h"

#include <algorithm>
#include <iterator>

namespace zadaradud::api {
namespace {

struct Property {
  std::string_view name;
  PropertyKind kind;
};

constexpr Property kProperties[] = {
    {"source", PropertyKind::String},
    {"assets", PropertyKind::String},
    {"cache_path", PropertyKind::String},
    {"fps", PropertyKind::Integer},
    {"fillmode", PropertyKind::Integer},
    {"scalingmode", PropertyKind::Integer},
    {"scalingfactor", PropertyKind::Float},
    {"framing", PropertyKind::Object},
    {"scene_quality", PropertyKind::Object},
    {"we_user_options", PropertyKind::Object},
    {"render_scale", PropertyKind::Float},
    {"horizontal_flip", PropertyKind::Boolean},
    {"speed", PropertyKind::Float},
    {"graphivz", PropertyKind::Boolean},
    {"volume", PropertyKind::Float},
    {"muted", PropertyKind::Boolean},
    {"audio_response_enabled", PropertyKind::Boolean},
    {"media_integration_enabled", PropertyKind::Boolean},
    {"media_event_json", PropertyKind::String},
    {"project_property_override_json", PropertyKind::String},
    {"project_property_reset", PropertyKind::Boolean},
    {"project_property_preview_json", PropertyKind::String},
    {"force_shader_refresh", PropertyKind::Boolean},
    {"first_frame_callback", PropertyKind::Object},
    {"pointer_input_callback", PropertyKind::Object},
    {"user_shortcut_callback", PropertyKind::Object},
    {"audio_requirement_callback", PropertyKind::Object},
    {"render_failure_callback", PropertyKind::Object},
};

std::string_view InWords(PropertyKind kind) {
  switch (kind) {
    case PropertyKind::Boolean:
      return "a boolean";
    case PropertyKind::Integer:
      return "an integer";
    case PropertyKind::Float:
      return "a float";
    case PropertyKind::String:
      return "a string";
    case PropertyKind::Object:
      return "a callback registration";
  }
  return "unknown";
}

}  // namespace

std::string PropertyWriteFault(std::string_view name, PropertyKind kind) {
  const auto* known = std::find_if(std::begin(kProperties), std::end(kProperties),
                                   [name](const Property& property) { return property.name == name; });
  if (known == std::end(kProperties) || known->kind == kind) return {};
  return "the property '" + std::string(name) + "' takes " + std::string(InWords(known->kind)) + ", not " +
         std::string(InWords(kind));
}

}  // namespace zadaradud::api
