#include "Scene/MetalRender/Textures/SceneTextures.h"

#include <algorithm>

#include "Scene/IImageParser.h"
#include "Scene/MetalRender/Textures/SharedImageCache.h"
#include "Scene/MetalRender/Textures/SmallPictures.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

gpu::Address AddressOf(TextureWrap wrap) {
  switch (wrap) {
    case TextureWrap::Repeat:
      return gpu::Address::Repeat;
    case TextureWrap::ClampToBorder:
      return gpu::Address::ClampToBorder;
    case TextureWrap::Clamp:
      break;
  }
  return gpu::Address::ClampToEdge;
}

TextureSample SampleOf(const Scene& scene, std::string_view name, const TextureSample& otherwise = {}) {
  const SceneTexture* const texture = Find(scene.textures, name);
  return texture ? texture->sample : otherwise;
}

// One transparent pixel stands for no picture at all.
bool IsBlank(const Image& image) {
  const ImageData& level = image.slots.front().levels.front();
  return image.header.textureWidth == 1 && image.header.textureHeight == 1 && level.byteSize >= 4 &&
         level.pixels[3] == 0;
}

}  // namespace

SceneTextures::Texture SceneTextures::resolve(Scene& scene, std::string_view name, Sampler* sampler,
                                              std::int32_t picture, bool shows) {
  if (name.empty()) return nullptr;
  const auto sampled = [&](const TextureSample& sample, bool levelsForShowing = false) {
    const Levels levels = !levelsForShowing ? Levels::Blended : shows ? Levels::WhereNeeded : Levels::Largest;
    if (sampler) *sampler = samplerFor(sample, levels);
  };

  if (videos_.owns(name)) {
    if (sampler) sampled(SampleOf(scene, name));
    return videos_.texture(name);
  }
  if (const Texture& target = targets_.texture(name)) {
    const SceneRenderTarget* const record = sampler ? scene.FindRenderTarget(name) : nullptr;
    sampled(record ? record->sample : TextureSample{}, record && record->mipLevels > 1 && !record->mipmapped);
    return target;
  }
  if (const RuntimeImage* const image = Find(runtimeImages_, name); image && image->texture) {
    sampled(image->sample);
    return image->texture;
  }
  const PictureFile* file = Find(files_, name);
  if (!file && !NamesRenderTarget(name)) file = load(scene, name);
  if (file) {
    sampled(file->sample, file->madeLevels);
    if (file->pictures.empty()) return nullptr;
    const auto index = static_cast<std::size_t>(picture);
    return file->pictures[picture >= 0 && index < file->pictures.size() ? index : 0];
  }
  if (scene.shadows.cookiesUsed && name == kLightCookieAlias) {
    if (sampler) *sampler = cookie_.sampler;
    return cookie_.texture;
  }
  return nullptr;
}

SceneTextures::Sampler SceneTextures::doWithout(std::string_view name) {
  files_.try_emplace(std::string(name));
  return samplerFor({});
}

std::size_t SceneTextures::pictureCount(std::string_view name) const {
  const PictureFile* const file = Find(files_, name);
  return file ? file->pictures.size() : 0;
}

std::uint64_t SceneTextures::revisionOf(std::string_view name) const {
  if (videos_.owns(name)) return videos_.importSerial(name);
  const RuntimeImage* const image = Find(runtimeImages_, name);
  return image ? render::StaticHashMix(image->revision, image->shown) : 0;
}

std::uint64_t SceneTextures::lightCookieRevision() const {
  const std::uint64_t texture = cookie_.texture ? cookie_.texture->id() : 0;
  return render::StaticHashMix(texture, revisionOf(cookieName_));
}

void SceneTextures::readPicturesAhead(Scene& scene, std::span<const ScenePassDescription> passes) {
  if (!scene.imageSource) return;
  std::vector<std::string> names;
  shownFiles_.clear();
  for (const ScenePassDescription& pass : passes)
    if (ShowsTexture(scene, pass, 0)) shownFiles_.insert(pass.textures.front());
  for (const ScenePassDescription& pass : passes) {
    for (const std::string& name : pass.textures) {
      if (name.empty() || NamesRenderTarget(name) || videos_.owns(name) || targets_.texture(name) ||
          runtimeImages_.contains(name) || files_.contains(name) || reuse(scene, name))
        continue;
      if (std::ranges::find(names, name) == names.end()) names.push_back(name);
    }
  }
  scene.imageSource->ReadAhead(std::move(names));
}

// What the graph before this one showed, if the picture is still the same. None for pictures that the scene knows
// nothing of: only their file tells how they are drawn.
const SceneTextures::PictureFile* SceneTextures::reuse(Scene& scene, std::string_view name) {
  const auto held = held_.find(name);
  const SceneTexture* const texture = Find(scene.textures, name);
  if (held == held_.end() || !texture || !scene.imageSource || held->second.stamp.empty()) return nullptr;
  PictureFile& file = held->second;
  if (file.severalPictures != texture->spriteAnimated || file.shown != shownFiles_.contains(name) ||
      file.stamp != scene.imageSource->PictureStamp(name))
    return nullptr;
  file.sample = texture->sample;
  const PictureFile& kept = files_[std::string(name)] = std::move(file);
  held_.erase(held);
  return &kept;
}

const SceneTextures::PictureFile* SceneTextures::load(Scene& scene, std::string_view name) {
  if (const PictureFile* const held = reuse(scene, name)) return held;
  const auto image = scene.imageSource ? scene.imageSource->Parse(name) : nullptr;
  if (!image || image->slots.empty()) return nullptr;
  const ImagePixelFormat format = PixelFormatOf(image->header.format, *gpu_.device);
  if (!format) return nullptr;

  const SceneTexture* const texture = Find(scene.textures, name);
  const bool severalPictures = texture ? texture->spriteAnimated : image->header.isSpriteSheet;
  PictureFile file{{}, SampleOf(scene, name, image->header.sample), image->stamp, severalPictures};
  file.shown = shownFiles_.contains(name);
  file.madeLevels =
      file.shown && !image->header.extras.contains("texv") && file.sample.minFilter != TextureFilter::Nearest;
  for (std::size_t i = 0; i < (severalPictures ? image->slots.size() : 1); ++i) {
    auto picture = SharedImageCache::shared().import(
        {gpu_.device, std::string(name), i, format, &image->slots[i], file.madeLevels ? gpu_.queue : nullptr});
    if (!picture) break;
    file.pictures.push_back(std::move(picture));
  }
  if (file.pictures.empty()) return nullptr;
  return &(files_[std::string(name)] = std::move(file));
}

SceneTextures::Sampler SceneTextures::samplerFor(const TextureSample& sample, Levels levels) {
  const auto known = std::ranges::find_if(
      samplers_, [&](const KnownSampler& each) { return each.sample == sample && each.levels == levels; });
  if (known != samplers_.end()) return known->sampler;
  const gpu::Address s = AddressOf(sample.wrapS);
  auto sampler =
      gpu_.device->makeSampler({.s = s,
                                .t = AddressOf(sample.wrapT),
                                .r = s,
                                .magLinear = sample.magFilter != TextureFilter::Nearest,
                                .minLinear = sample.minFilter != TextureFilter::Nearest,
                                .mipmapped = levels != Levels::Largest,
                                .mipLinear = levels == Levels::Blended && sample.mipFilter != TextureFilter::Nearest,
                                .anisotropy = std::max<std::uint32_t>(sample.maxAnisotropy, 1),
                                .compareGreater = sample.compare});
  if (sampler) samplers_.push_back({sample, levels, sampler});
  return sampler;
}

SceneTextures::Sampler SceneTextures::changed(const Sampler& like, void (*change)(TextureSample&)) {
  const auto known = std::ranges::find(samplers_, like, &KnownSampler::sampler);
  if (known == samplers_.end()) return like;
  TextureSample sample = known->sample;
  change(sample);
  return samplerFor(sample, known->levels);
}

SceneTextures::Sampler SceneTextures::withHardPixels(const Sampler& like) {
  return changed(like, [](TextureSample& sample) { sample.magFilter = sample.minFilter = TextureFilter::Nearest; });
}

SceneTextures::Sampler SceneTextures::withinEdges(const Sampler& like) {
  return changed(like, [](TextureSample& sample) {
    for (TextureWrap* const wrap : {&sample.wrapS, &sample.wrapT})
      if (*wrap == TextureWrap::Repeat) *wrap = TextureWrap::Clamp;
  });
}

SceneTextures::Sampler SceneTextures::chromaSamplerFor(TextureSample sample) {
  sample.magFilter = sample.minFilter = TextureFilter::Linear;
  return samplerFor(sample);
}

void SceneTextures::collectRuntimeImages(Scene& scene, std::span<const ScenePassDescription> passes) {
  runtimeImages_.clear();
  if (!scene.imageSource) return;
  const auto collect = [&](const std::vector<std::string>& names) {
    for (const std::string& name : names) {
      if (!name.empty() && !NamesRenderTarget(name) && scene.imageSource->PublishedRevision(name))
        runtimeImages_.try_emplace(name);
    }
  };
  for (const ScenePassDescription& pass : passes) {
    collect(pass.textures);
    collect(pass.coverImages);
  }
}

void SceneTextures::refreshRuntimeImages(Scene& scene) {
  for (auto& [name, image] : runtimeImages_) {
    const std::uint64_t revision = scene.imageSource->PublishedRevision(name).value_or(0);
    if (revision != 0 && revision == image.revision) continue;
    if (upload(scene, name, image)) image.revision = revision;
  }
}

// The old picture stays when the new one is of no use.
bool SceneTextures::upload(Scene& scene, const std::string& name, RuntimeImage& shown) {
  const auto image = scene.imageSource->Parse(name);
  if (!image || image->slots.empty() || image->slots.front().levels.empty()) return false;
  const Image::Slot& picture = image->slots.front();
  const ImageData& level = picture.levels.front();
  const ImagePixelFormat format = PixelFormatOf(image->header.format, *gpu_.device);
  if (!format || !level.pixels || level.width < 1 || level.height < 1) return false;

  const gpu::TextureDesc desc{.format = format.format,
                              .width = std::uint32_t(level.width),
                              .height = std::uint32_t(level.height),
                              .levels = ImageTextureLevels(picture.levels.size(), level.width, level.height)};
  if (!shown.texture || shown.texture->desc() != desc) {
    const auto texture = gpu_.device->makeTexture(desc);
    if (!texture || !UploadImageLevels(*texture, format, picture)) return false;
    texture->setLabel(name);
    shown.texture = texture;
  } else if (!UploadImageLevels(*shown.texture, format, picture)) {
    return false;
  }
  shown.sample = image->header.sample;
  shown.shown = !IsBlank(*image);
  return true;
}

BoundTexture SceneTextures::shownCover(const ScenePassDescription& pass, std::size_t slot) {
  if (slot >= pass.coverImages.size() || pass.coverImages[slot].empty()) return {};
  const RuntimeImage* const cover = Find(runtimeImages_, pass.coverImages[slot]);
  if (!cover || !cover->texture || !cover->shown) return {};
  const Sampler sampler = samplerFor(cover->sample);
  return {cover->texture, slot == 0 && pass.hardPixels ? withHardPixels(sampler) : sampler};
}

void SceneTextures::prepareLightCookies(Scene& scene) {
  if (!cookiesPrepared_) {
    for (const auto& light : scene.lights) {
      // A cookie that cannot be read is remembered as such, for the light may come on at any time.
      if (!light->cookie.empty() && !resolve(scene, light->cookie)) doWithout(light->cookie);
    }
    cookiesPrepared_ = true;
  }
  refreshLightCookie(scene);
}

void SceneTextures::refreshLightCookie(Scene& scene) {
  const SceneLight* const light = scene.shadows.cookieLight;
  if (cookieResolved_ && light == cookieLight_ && !videos_.owns(cookieName_)) return;  // a clip may change its texture
  cookieLight_ = light;
  cookieResolved_ = true;

  TextureSample sample;
  cookie_.texture = nullptr;
  cookieName_ = light ? light->cookie : "";
  if (light && !light->cookie.empty()) {
    cookie_.texture = resolve(scene, light->cookie);
    sample = SampleOf(scene, light->cookie);
  }
  if (!cookie_.texture) cookie_.texture = transparentPixel();
  sample.wrapS = sample.wrapT = TextureWrap::ClampToBorder;  // beyond the cookie there is no light
  sample.maxAnisotropy = 1;
  cookie_.sampler = samplerFor(sample);
}

SceneTextures::Texture SceneTextures::transparentPixel() {
  if (transparentPixel_) return transparentPixel_;
  transparentPixel_ = gpu_.device->makeTexture({.format = gpu::Format::RGBA8});
  constexpr std::uint32_t nothing = 0;
  if (transparentPixel_) transparentPixel_->write({.width = 1, .height = 1}, 0, &nothing, 4, 4);
  return transparentPixel_;
}

SceneTextures::Texture SceneTextures::emptyDepth() {
  if (emptyDepth_) return emptyDepth_;
  emptyDepth_ = gpu_.device->makeTexture({.format = gpu::Format::D32F, .storage = gpu::Storage::Private});
  constexpr float farthest = 0;
  if (emptyDepth_) emptyDepth_->write({.width = 1, .height = 1}, 0, &farthest, 4, 4);
  return emptyDepth_;
}

void SceneTextures::release() {
  // Two graphs may be released in a row; what the second did not load is still wanted.
  for (auto& [name, file] : files_) held_[name] = std::move(file);
  files_.clear();
  shownFiles_.clear();
  samplers_.clear();
  runtimeImages_.clear();
  cookiesPrepared_ = cookieResolved_ = false;
  cookieLight_ = nullptr;
  cookie_ = {};
  transparentPixel_ = emptyDepth_ = nullptr;
}

}  // namespace zadaradud::metal
