#include "Scene/Text/TextAtlasImages.h"

#include <algorithm>
#include <span>

#include "Scene/IImageParser.h"
#include "Scene/SceneMaterial.h"
#include "Scene/Text/TextGlyphBuild.h"

namespace zadaradud {
namespace {

void SetUnlessEqual(IImageParser& images, const std::string& name, std::uint32_t width, std::uint32_t height,
                    TextureFormat format, std::span<const std::uint8_t> pixels) {
  if (!images.MatchesImage(name, width, height, format, pixels.data(), pixels.size()))
    images.SetImage(name, width, height, format, pixels.data(), pixels.size());
}

void Publish(IImageParser& images, const std::string& name, const TextAtlasPicture& picture,
             std::weak_ptr<const std::vector<std::uint8_t>>& last) {
  static constexpr std::uint8_t kTransparent[4] = {};
  if (!picture.present())
    SetUnlessEqual(images, name, 1, 1, TextureFormat::Rgba8, kTransparent);
  else if (last.lock() != picture.pixels)
    SetUnlessEqual(images, name, picture.width, picture.height,
                   picture.fourChannels ? TextureFormat::Rgba8 : TextureFormat::R8, *picture.pixels);
  last = picture.pixels;
}

ShaderValue ResolutionOf(const TextAtlasPicture& picture) {
  const auto width = static_cast<float>(std::max(picture.width, 1u));
  const auto height = static_cast<float>(std::max(picture.height, 1u));
  return {width, height, width, height};
}

}  // namespace

std::string TextAtlasName(std::string_view layer) { return "runtime/text/" + std::string(layer) + "/atlas"; }

std::string TextColorAtlasName(std::string_view layer) { return TextAtlasName(layer) + "_color"; }

void PublishTextAtlases(IImageParser& images, std::string_view layer, const TextGlyphBuild& build,
                        PublishedAtlases& last) {
  Publish(images, TextAtlasName(layer), build.atlas, last.atlas);
  Publish(images, TextColorAtlasName(layer), build.colorAtlas, last.colorAtlas);
}

void SetTextAtlasResolutions(SceneMaterial* glyphs, SceneMaterial* colorGlyphs, const TextGlyphBuild& build) {
  if (glyphs) glyphs->constants["g_Texture0Resolution"] = ResolutionOf(build.atlas);
  if (!colorGlyphs) return;
  const bool colourFirst = !build.distanceField && build.colorAtlas.present();
  colorGlyphs->constants["g_Texture0Resolution"] = ResolutionOf(colourFirst ? build.colorAtlas : build.atlas);
  if (build.distanceField) colorGlyphs->constants["g_Texture1Resolution"] = ResolutionOf(build.colorAtlas);
}

}  // namespace zadaradud
