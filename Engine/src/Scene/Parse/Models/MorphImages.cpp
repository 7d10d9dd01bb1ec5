#include "Scene/Parse/Models/MorphImages.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

#include "Scene/Image.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Scene/Parse/Textures/WeTextureFormat.h"

namespace zadaradud {
namespace {

using Mesh = WPMdl::Mesh;
using Target = WPMdl::MorphSectionData;

constexpr std::int32_t kSignedShorts = 19;  // the format's code
constexpr std::uint32_t kEntriesInPositions = 0x10000;

PuppetMorphShapeInfo DescribeShape(const Target& target) {
  if (!target.hasModifier) return {.name = target.name};
  const auto [bone, rules, first, second] = target.modifier;
  return {target.name,
          static_cast<std::uint32_t>(bone),
          static_cast<std::uint8_t>(rules),
          {std::bit_cast<float>(first), std::bit_cast<float>(second)}};
}

bool Covers(const Target& target, std::int32_t flags, bool imageMode, std::size_t vertices) {
  return target.positionDeltas.size() >= vertices &&
         (!(flags & Mesh::kMorphNormals) || target.normalDeltas.size() >= vertices) &&
         (!(flags & Mesh::kMorphExtra) || target.extraDeltas.size() >= vertices) &&
         (!(imageMode && flags & Mesh::kMorphWords) || target.entryWords.size() >= vertices);
}

// Square, and all zero. Null when no texture could be as large.
std::shared_ptr<Image> BlankImage(std::size_t values, std::string name) {
  const auto side = std::ceil(std::sqrt(static_cast<double>((values + 3) / 4)));
  if (side >= 16384) return nullptr;
  const auto pixels = static_cast<std::int32_t>(side);
  const WeTextureFormat& format = *WeFormatOfCode(kSignedShorts);

  auto image = std::make_shared<Image>();
  image->name = std::move(name);
  ImageHeader& header = image->header;
  header.textureWidth = header.textureHeight = header.imageWidth = header.imageHeight = pixels;
  header.formatCode = kSignedShorts;
  header.format = format.storage;
  header.pictureCount = 1;
  header.sample = {TextureWrap::Clamp, TextureWrap::Clamp, TextureFilter::Nearest, TextureFilter::Nearest};
  Image::Slot& slot = image->slots.emplace_back(Image::Slot{pixels, pixels});
  ImageData& level = slot.levels.emplace_back(ImageData{pixels, pixels});
  level.byteSize = static_cast<std::int64_t>(WeStoredBytes(format, pixels, pixels, 1));
  level.pixels.reset(new std::uint8_t[level.byteSize]());
  return image;
}

// The values run on without regard to where a texel ends.
void Pack(const std::vector<Target>& targets, std::int32_t flags, bool imageMode, std::size_t vertices,
          std::uint8_t* out) {
  const auto put = [&out](const auto& values) {
    std::memcpy(out, &values, sizeof values);
    out += sizeof values;
  };
  if (imageMode) put(std::array<std::uint16_t, 4>{0, 0, 0, 0x7FFF});  // for the vertices that have no entry
  if (imageMode ? !(flags & Mesh::kMorphWords) : flags & Mesh::kMorphExtra) return;
  for (const Target& target : targets)
    for (std::size_t i = 0; i < vertices; ++i) {
      put(target.positionDeltas[i]);
      if (imageMode)
        put(target.entryWords[i]);
      else if (flags & Mesh::kMorphNormals)
        put(target.normalDeltas[i]);
    }
}

}  // namespace

void PreparePuppetMorphMetadata(WPMdl& model) {
  const auto isEmpty = [](const WPMdl::MorphSection& section) { return section.targets.empty(); };
  if (!model.puppet || std::ranges::all_of(model.morphSections, isEmpty)) return;
  for (std::size_t i = 0; i < model.morphSections.size(); ++i) {
    const WPMdl::MorphSection& section = model.morphSections[i];
    const auto value = std::bit_cast<float>(section.sectionWord);
    PuppetMorphMeshInfo& info = model.puppet->morphs.emplace_back();
    info.sectionValue = std::isfinite(value) ? value : 0;
    info.vertexCount = section.entryCount;
    info.modifiers = i < model.meshes.size() && model.meshes[i].flags & Mesh::kMorphModifiers;
    for (const Target& target : section.targets) info.shapes.push_back(DescribeShape(target));
  }
}

std::shared_ptr<Image> BuildPuppetMorphImage(const WPMdl& model, std::size_t index, bool imageMode, std::string name) {
  if (index >= model.meshes.size() || index >= model.morphSections.size()) return nullptr;
  const Mesh& mesh = model.meshes[index];
  const WPMdl::MorphSection& section = model.morphSections[index];
  if (imageMode && (index != 0 || (mesh.vertexFormat & kEntriesInPositions) == 0)) return nullptr;
  const std::size_t vertices = imageMode ? section.entryCount : mesh.positions.size();
  const auto covers = [&](const Target& target) { return Covers(target, mesh.flags, imageMode, vertices); };
  if (section.targets.empty() || section.entryCount == 0 || vertices == 0 ||
      !std::ranges::all_of(section.targets, covers))
    return nullptr;

  const std::size_t entries = section.targets.size() * vertices;
  const std::size_t streams = 1 + ((mesh.flags & Mesh::kMorphNormals) != 0) + ((mesh.flags & Mesh::kMorphExtra) != 0);
  const std::shared_ptr<Image> image =
      BlankImage(imageMode ? 4 * (entries + 1) : 3 * streams * entries, std::move(name));
  if (image) Pack(section.targets, mesh.flags, imageMode, vertices, image->slots[0].levels[0].pixels.get());
  return image;
}

void RegisterPuppetMorphImages(WPMdl& model, IImageParser* images, std::string_view key, bool imageMode) {
  auto* const source = dynamic_cast<RuntimeImageSource*>(images);
  model.morphModifiers = imageMode;
  if (!source || !model.puppet || model.puppet->morphs.empty() || model.puppet->bones.empty()) return;
  model.morphImageNames.resize(imageMode ? std::min<std::size_t>(model.meshes.size(), 1) : model.meshes.size());
  for (std::size_t i = 0; i < std::min(model.morphImageNames.size(), model.puppet->morphs.size()); ++i) {
    const std::string name =
        std::string(imageMode ? "__morph/image/" : "__morph/model/").append(key) + "/" + std::to_string(i);
    if (!source->HasStaticImage(name) &&
        !source->SetStaticImage(name, BuildPuppetMorphImage(model, i, imageMode, name)))
      continue;
    model.morphImageNames[i] = name;
    if (imageMode) continue;
    model.puppet->morphs[i].vertexCount = static_cast<std::uint32_t>(model.meshes[i].positions.size());
    model.puppet->morphs[i].modifiers = false;
  }
}

}  // namespace zadaradud
