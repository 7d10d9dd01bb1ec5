#include "documents/CacheKey.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <tuple>
#include <utility>

#include "base/Sha256.h"

namespace xlat::cache_key {
namespace {

// Every field is written with its length or at a fixed size, so that no two inputs give the same bytes.
class KeyWriter {
 public:
  KeyWriter& text(std::string_view text) {
    count(text.size());
    hash_.update(text);
    return *this;
  }
  KeyWriter& count(std::uint64_t value) { return number(value, 8); }
  KeyWriter& u32(std::uint32_t value) { return number(value, 4); }
  KeyWriter& byte(std::uint8_t value) { return number(value, 1); }
  KeyWriter& real(double value) { return count(std::bit_cast<std::uint64_t>(value)); }

  std::string key() {
    const auto digest = hash_.finalize();
    return sha256::to_hex(std::span(digest).first<16>());
  }

 private:
  KeyWriter& number(std::uint64_t value, std::size_t size) {
    char bytes[8];
    for (std::size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(value >> (8 * i));
    hash_.update({bytes, size});
    return *this;
  }

  sha256::Sha256 hash_;
};

void write_combos(KeyWriter& out, std::vector<request::Combo> combos) {
  std::ranges::stable_sort(combos, {}, [](const auto& combo) { return std::tie(combo.name, combo.value); });
  out.text("combos").count(combos.size());
  for (const request::Combo& combo : combos) out.text(combo.name).text(combo.value);
}

void write_textures(KeyWriter& out, std::vector<request::TextureRecord> textures) {
  std::ranges::stable_sort(textures, {}, &request::TextureRecord::slot);
  out.text("textures").count(textures.size());
  for (const request::TextureRecord& texture : textures) {
    out.byte(texture.slot).byte(texture.present).byte(texture.enabled).text(format_name(texture.format));
    for (const bool component : texture.components) out.byte(component);
    out.text(planes_name(texture.video_planes));
  }

  std::erase_if(textures, [](const auto& texture) { return !texture.sample_count; });
  if (textures.empty()) return;
  out.text("texture_sample_counts").count(textures.size());
  for (const request::TextureRecord& texture : textures) out.byte(texture.slot).u32(*texture.sample_count);
}

void write_value(KeyWriter& out, const std::string& value) { out.text(value); }
void write_value(KeyWriter& out, double value) { out.real(value); }
void write_value(KeyWriter& out, bool value) { out.byte(value); }
void write_value(KeyWriter&, std::monostate) {}
template <std::size_t n>
void write_value(KeyWriter& out, const std::array<double, n>& values) {
  out.count(n);
  for (const double value : values) out.real(value);
}

void write_properties(KeyWriter& out, const std::vector<request::Property>& properties) {
  out.text("properties").count(properties.size());
  for (const request::Property& property : properties) {
    out.text(property.name).text(request::kind_name(property.value));
    std::visit([&](const auto& value) { write_value(out, value); }, property.value);
  }
}

}  // namespace

std::string program_key(std::string_view identity, const request::ValidRequest& request,
                        std::vector<request::Combo> combos, std::span<const StageKeyInput> stages) {
  KeyWriter out;
  out.text("zv-shader-program-key").u32(1).text(identity);
  out.text("name").text(request.shader_name).text("target").text("metal_msl");
  out.text("cache").byte(request.cached_for_scene.has_value());
  if (request.cached_for_scene) out.text(*request.cached_for_scene);
  write_combos(out, std::move(combos));
  write_textures(out, request.textures);
  write_properties(out, request.properties);
  if (const auto& geometry = request.point_geometry)
    out.text("point_geometry_v1")
        .text(geometry->source)
        .u32(geometry->max_vertices)
        .text(geometry->output_index_attribute);
  out.text("stages").count(stages.size());
  for (const StageKeyInput& stage : stages)
    out.text(stage_word(stage.kind)).text(request.stage(stage.kind).source).text(stage.prepared).text(stage.legal);
  return out.key();
}

}  // namespace xlat::cache_key
