#include "documents/Response.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "base/Json.h"

namespace xlat::response {
namespace {

struct Written {
  std::string_view kind;
  std::optional<std::string> value;  // none for a number that is not finite
};

template <std::size_t n>
std::optional<std::string> numbers(const std::array<float, n>& values) {
  std::vector<std::string> texts;
  for (const float value : values) {
    auto text = json::f32_token(value);
    if (!text) return std::nullopt;
    texts.push_back(std::move(*text));
  }
  return json::array(texts, std::identity());
}

Written write(float value) { return {"number", json::f32_token(value)}; }
Written write(bool value) { return {"bool", json::boolean(value)}; }
Written write(const std::string& value) { return {"string", json::string(value)}; }
Written write(const std::array<float, 2>& value) { return {"vec2", numbers(value)}; }
Written write(const std::array<float, 3>& value) { return {"vec3", numbers(value)}; }
Written write(const std::array<float, 4>& value) { return {"vec4", numbers(value)}; }
Written write(const std::array<float, 16>& value) { return {"matrix4", numbers(value)}; }

std::string write_combo(const ComboEntry& combo) {
  return json::object({{"name", json::string(combo.name)}, {"value", json::string(combo.value)}});
}

std::string write_alias(const AliasEntry& alias) {
  std::vector<std::pair<std::string_view, std::string>> members = {{"material", json::string(alias.material)},
                                                                   {"uniform", json::string(alias.uniform)}};
  if (alias.rad2deg) members.emplace_back("rad2deg", json::boolean(true));
  return json::object(members);
}

std::string write_texture(const DefaultTexture& texture) {
  return json::object({{"slot", std::to_string(texture.slot)}, {"path", json::string(texture.path)}});
}

}  // namespace

Result<std::string, error::ShaderError> Metadata::to_json() const {
  std::vector<std::string> uniforms;
  for (const DefaultUniform& uniform : default_uniforms) {
    Written written = std::visit([](const auto& value) { return write(value); }, uniform.value);
    if (!written.value) return error::ShaderError{error::NonFiniteDefault{uniform.name}};
    const std::string value =
        json::object({{"kind", json::string(written.kind)}, {"value", std::move(*written.value)}});
    uniforms.push_back(json::object({{"name", json::string(uniform.name)}, {"value", value}}));
  }
  return json::object({{"combos", json::array(combos, write_combo)},
                       {"aliases", json::array(aliases, write_alias)},
                       {"default_uniforms", json::array(uniforms, std::identity())},
                       {"default_textures", json::array(default_textures, write_texture)},
                       {"active_texture_slots",
                        json::array(active_texture_slots, [](std::uint8_t slot) { return std::to_string(slot); })}});
}

std::string Conventions::to_json() const {
  return json::object({{"clip_space_y_flipped", json::boolean(clip_space_y_flipped)},
                       {"clip_space_depth_remapped", json::boolean(clip_space_depth_remapped)},
                       {"texture_origin_flipped", json::boolean(texture_origin_flipped)}});
}

std::string StagePayload::to_json() const {
  return json::object({{"entry_point", json::string(entry_point)},
                       {"language_version", json::string(language_version)},
                       {"bindings", json::array(bindings, [](const auto& binding) { return binding.to_json(); })},
                       {"conventions", conventions.to_json()}});
}

}  // namespace xlat::response
