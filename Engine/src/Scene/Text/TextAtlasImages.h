// A layer's atlases as textures of its scene. Used by the thread that owns the scene.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

class IImageParser;
struct SceneMaterial;
struct TextGlyphBuild;

std::string TextAtlasName(std::string_view layer);
std::string TextColorAtlasName(std::string_view layer);

// The pictures that a layer published last. They never change, so the same one again needs no look at its pixels.
struct PublishedAtlases {
  std::weak_ptr<const std::vector<std::uint8_t>> atlas, colorAtlas;
};

// An absent picture is published as one transparent pixel: the renderer follows only images that it found at first.
void PublishTextAtlases(IImageParser& images, std::string_view layer, const TextGlyphBuild& build,
                        PublishedAtlases& last);

// Either material may be null.
void SetTextAtlasResolutions(SceneMaterial* glyphs, SceneMaterial* colorGlyphs, const TextGlyphBuild& build);

}  // namespace zadaradud
