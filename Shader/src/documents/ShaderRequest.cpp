#include "documents/ShaderRequest.h"

#include <algorithm>
#include <utility>

#include "base/Error.h"
#include "base/Names.h"
#include "base/Text.h"
#include "base/TextMap.h"
#include "base/Utf8.h"
#include "source/Characters.h"

namespace xlat::request {
namespace {

using Failure = std::optional<RequestError>;

constexpr std::array<std::string_view, 4> kFormats = {"unknown", "r8", "rg8", "rgba8"};
constexpr std::array<std::string_view, 2> kPlanes = {"none", "nv12_biplanar"};
constexpr std::array<std::string_view, 8> kKinds = {"string", "number", "bool",    "vec2",
                                                    "vec3",   "vec4",   "matrix4", "none"};

template <class Enum, std::size_t n>
std::optional<Enum> find_name(const std::array<std::string_view, n>& names, std::string_view name) {
  const auto found = std::ranges::find(names, name);
  if (found == names.end()) return std::nullopt;
  return static_cast<Enum>(found - names.begin());
}

Failure check_name(const std::string& name) {
  if (name.empty()) return RequestError::invalid("shader name is empty");
  if (name.find('\0') != name.npos) return RequestError::invalid("shader name contains a NUL character");
  return std::nullopt;
}

Failure check_stages(const std::vector<Stage>& stages) {
  std::string problems;
  for (const StageKind kind : {StageKind::Vertex, StageKind::Fragment}) {
    const auto count = std::ranges::count(stages, kind, &Stage::kind);
    if (count == 1) continue;
    if (!problems.empty()) problems += "; ";
    problems += (count ? "duplicate " : "missing ") + std::string(stage_word(kind)) + " stage";
  }
  if (problems.empty()) return std::nullopt;
  return RequestError::invalid(problems);
}

Failure check_combos(const std::vector<Combo>& combos) {
  TextMap<std::string_view> first_spelling;
  for (const Combo& combo : combos) {
    if (combo.name.empty()) return RequestError::empty_combo_name();
    if (!names::is_identifier(combo.name)) return RequestError::invalid_combo_name(combo.name);
    const auto [first, is_new] = first_spelling.emplace(names::lower_case(combo.name), combo.name);
    if (!is_new)
      return RequestError::invalid("duplicate combo name " + text::quote(first->first) + " (given as " +
                                   text::quote(first->second) + " and " + text::quote(combo.name) + ")");
  }
  return std::nullopt;
}

Failure check_textures(const std::vector<TextureRecord>& textures) {
  std::array<bool, 32> seen{};
  for (const TextureRecord& texture : textures) {
    const std::string slot = std::to_string(texture.slot);
    if (texture.slot >= seen.size()) return RequestError::slot_out_of_range(texture.slot);
    if (std::exchange(seen[texture.slot], true)) return RequestError::invalid("duplicate texture slot " + slot);
    const std::uint32_t samples = texture.sample_count.value_or(1);
    if (samples != 1 && samples != 2 && samples != 4 && samples != 8)
      return RequestError::invalid("texture slot " + slot + " has sample count " + std::to_string(samples) +
                                   ", expected 1, 2, 4 or 8");
  }
  return std::nullopt;
}

Failure check_properties(const std::vector<Property>& properties) {
  for (const Property& property : properties) {
    if (property.name.empty()) return RequestError::invalid("property name is empty");
    if (std::holds_alternative<std::monostate>(property.value))
      return RequestError::invalid("property " + text::quote(property.name) + " has no value");
  }
  return std::nullopt;
}

Failure check_geometry(const std::optional<PointGeometry>& geometry) {
  if (!geometry) return std::nullopt;
  if (geometry->max_vertices < 1 || geometry->max_vertices > 1024)
    return RequestError::invalid("point geometry max_vertices must be in 1..=1024");
  const std::string& attribute = geometry->output_index_attribute;
  if (characters::trim(geometry->source).empty() || !names::is_identifier(attribute) || attribute.starts_with("gl_"))
    return RequestError::invalid("point geometry needs source and a non-reserved output-index attribute");
  return std::nullopt;
}

template <class Keep>
std::vector<std::uint8_t> slots_where(const std::vector<TextureRecord>& textures, Keep keep) {
  std::vector<std::uint8_t> slots;
  for (const TextureRecord& texture : textures)
    if (keep(texture)) slots.push_back(texture.slot);
  return slots;
}

}  // namespace

std::string_view format_name(TextureFormat format) { return kFormats[static_cast<std::size_t>(format)]; }
std::optional<TextureFormat> parse_format(std::string_view name) { return find_name<TextureFormat>(kFormats, name); }
std::string_view planes_name(VideoPlanes planes) { return kPlanes[static_cast<std::size_t>(planes)]; }
std::optional<VideoPlanes> parse_planes(std::string_view name) { return find_name<VideoPlanes>(kPlanes, name); }
std::string_view kind_name(const PropertyValue& value) { return kKinds[value.index()]; }

const Stage& ValidRequest::stage(StageKind kind) const {
  const auto found = std::ranges::find(stages, kind, &Stage::kind);
  error::expect(found != stages.end(), "a validated request has both stages");
  return *found;
}

std::vector<std::uint8_t> ValidRequest::planar_slots() const {
  return slots_where(textures, [](const auto& texture) { return texture.video_planes == VideoPlanes::Nv12Biplanar; });
}

std::vector<std::uint8_t> ValidRequest::single_sample_slots() const {
  return slots_where(textures, [](const auto& texture) { return texture.sample_count == 1u; });
}

Result<ValidRequest, RequestError> ShaderRequest::validate() && {
  if (auto failure = check_name(shader_name)) return *std::move(failure);
  if (auto failure = check_stages(stages)) return *std::move(failure);
  if (auto failure = check_combos(combos)) return *std::move(failure);
  if (auto failure = check_textures(textures)) return *std::move(failure);
  if (auto failure = check_properties(properties)) return *std::move(failure);
  if (auto failure = check_geometry(point_geometry)) return *std::move(failure);
  std::ranges::replace(shader_name, '\\', '/');
  return ValidRequest{std::move(static_cast<Contents&>(*this))};
}

Result<ValidRequest, RequestError> parse_request(std::string_view bytes) {
  const std::size_t valid = utf8::valid_prefix(bytes);
  if (valid < bytes.size()) return RequestError::not_utf8(valid);
  auto request = ShaderRequest::from_json(bytes);
  if (!request) return std::move(request.error());
  return (*std::move(request)).validate();
}

}  // namespace xlat::request
