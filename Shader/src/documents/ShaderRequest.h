// One request to the translator: a shader's sources and everything that the host knows about their surroundings.
// A document is read into a ShaderRequest; once its fields are checked against each other it is a ValidRequest, the
// only form that the rest of the translator takes.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "documents/Request.h"
#include "documents/RequestError.h"

namespace xlat::request {

struct Stage {
  StageKind kind = StageKind::Vertex;
  std::string source;
};

enum class TextureFormat : std::uint8_t { Unknown, R8, Rg8, Rgba8 };
std::string_view format_name(TextureFormat format);
std::optional<TextureFormat> parse_format(std::string_view name);

// How a video arrives in its texture slot.
enum class VideoPlanes : std::uint8_t { None, Nv12Biplanar };
std::string_view planes_name(VideoPlanes planes);
std::optional<VideoPlanes> parse_planes(std::string_view name);

// What the host binds to a texture slot.
struct TextureRecord {
  std::uint8_t slot = 0;
  bool present = true;
  bool enabled = false;
  TextureFormat format = TextureFormat::Unknown;
  std::array<bool, 4> components{};
  VideoPlanes video_planes = VideoPlanes::None;
  std::optional<std::uint32_t> sample_count;
};

using PropertyValue = std::variant<std::string, double, bool, std::array<double, 2>, std::array<double, 3>,
                                   std::array<double, 4>, std::array<double, 16>, std::monostate>;
// What documents call the kind of a value.
std::string_view kind_name(const PropertyValue& value);

struct Property {
  std::string name;
  PropertyValue value;
};

// A stage between the other two that makes up to `max_vertices` vertices of each point.
struct PointGeometry {
  std::string source;
  std::string output_index_attribute;  // tells a vertex which of them it is
  std::uint32_t max_vertices = 0;
};

struct Contents {
  std::string shader_name;
  std::vector<Stage> stages;
  std::vector<Combo> combos;
  std::vector<TextureRecord> textures;
  std::vector<Property> properties;
  std::optional<std::string> cached_for_scene;  // the scene's id; without it the program is not cached
  std::optional<PointGeometry> point_geometry;
};

struct ValidRequest : Contents {
  const Stage& stage(StageKind kind) const;
  std::vector<std::uint8_t> planar_slots() const;         // in the order of the records
  std::vector<std::uint8_t> single_sample_slots() const;  // those known to have one sample
};

struct ShaderRequest : Contents {
  static Result<ShaderRequest, RequestError> from_json(std::string_view text);  // of UTF-8
  // Reports the first rule that is broken.
  Result<ValidRequest, RequestError> validate() &&;
};

// All steps from the bytes of a document.
Result<ValidRequest, RequestError> parse_request(std::string_view bytes);

}  // namespace xlat::request
