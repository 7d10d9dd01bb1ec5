#include "Scene/Parse/Textures/TexVariants.h"

#include <lz4.h>

#include <algorithm>
#include <cstring>
#include <nlohmann/json.hpp>
#include <set>
#include <utility>

#include "Scene/Parse/Textures/DecodePicture.h"
#include "Scene/Parse/Textures/LevelBytes.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::uint64_t kSmallestRecord = 13;

bool ReadText(TexStream& file, std::string& text) {
  for (char c; file.Read(&c, 1);) {
    if (c == 0) return true;
    text += c;
  }
  return false;
}

// How a patch finds its place: cells of texels, and the bytes of each.
struct Cells {
  std::int32_t side = 0, bytes = 0;

  std::size_t Across(std::int32_t texels) const { return (static_cast<std::size_t>(texels) + side - 1) / side; }
  std::size_t RowBytes(std::int32_t width) const { return Across(width) * bytes; }
};

// Formats that no patch is made for have none.
Cells CellsOf(std::int32_t formatCode) {
  switch (formatCode) {
    case 0:
      return {1, 4};
    case 4:
    case 6:
      return {4, 16};
    case 7:
      return {4, 8};
    case 8:
      return {1, 2};
    case 9:
      return {1, 1};
    default:
      return {};
  }
}

bool FitsInto(const TexLevelPatch& patch, const ImageData& level) {
  const auto fits = [](std::int32_t start, std::int32_t length, std::int32_t whole) {
    return start >= 0 && length >= 1 && std::int64_t{start} + length <= whole;
  };
  return fits(patch.x, patch.data.width, level.width) && fits(patch.y, patch.data.height, level.height);
}

// Room is made for four bytes per texel, whatever the format. What the block doesn't fill is zero.
bool DecompressPatch(ImageData& data, const Cells& cells) {
  const std::size_t needed = cells.RowBytes(data.width) * cells.Across(data.height);
  const std::size_t size = std::max(static_cast<std::size_t>(data.width) * data.height * 4, needed);
  if (size > LZ4_MAX_INPUT_SIZE || data.byteSize > LZ4_MAX_INPUT_SIZE) return false;
  // Thousands of tiny patches that claim to cover a large level would take minutes.
  if (needed > MostExpandedBytes(static_cast<std::uint64_t>(data.byteSize))) return false;
  ImageData::Pixels pixels = AllocateBytes(size);
  if (!pixels) return false;
  const int written =
      LZ4_decompress_safe(reinterpret_cast<const char*>(data.pixels.get()), reinterpret_cast<char*>(pixels.get()),
                          static_cast<int>(data.byteSize), static_cast<int>(size));
  if (written < 0) return false;
  std::memset(pixels.get() + written, 0, size - written);
  data.pixels = std::move(pixels);
  data.byteSize = static_cast<std::int64_t>(size);
  return true;
}

void BlendTexels(const TexLevelPatch& patch, ImageData& level) {
  for (std::int32_t row = 0; row < patch.data.height; ++row) {
    const std::int64_t from = std::int64_t{row} * patch.data.width * 4;
    const std::int64_t to = ((std::int64_t{patch.y} + row) * level.width + patch.x) * 4;
    const std::int64_t bytes =
        std::min({std::int64_t{patch.data.width} * 4, patch.data.byteSize - from, level.byteSize - to});
    if (bytes < 4) return;
    const std::uint8_t* source = patch.data.pixels.get() + from;
    std::uint8_t* target = level.pixels.get() + to;
    for (std::int64_t left = bytes / 4; left > 0; --left, source += 4, target += 4) {
      const int alpha = source[3];
      // Shifting rounds down, also where the patch is darker.
      for (int c = 0; c < 3; ++c)
        target[c] = static_cast<std::uint8_t>(target[c] + (((source[c] - target[c]) * alpha) >> 8));
      target[3] = std::max(target[3], source[3]);
    }
  }
}

void CopyCells(const TexLevelPatch& patch, const Cells& cells, ImageData& level) {
  const std::size_t rowBytes = cells.RowBytes(patch.data.width), step = cells.RowBytes(level.width);
  const std::size_t patchBytes = patch.data.byteSize, levelBytes = level.byteSize;
  std::size_t from = 0, to = patch.y / cells.side * step + static_cast<std::size_t>(patch.x / cells.side) * cells.bytes;
  for (std::size_t row = cells.Across(patch.data.height); row > 0; --row, from += rowBytes, to += step) {
    if (from + rowBytes > patchBytes || to + rowBytes > levelBytes) return;
    std::memcpy(level.pixels.get() + to, patch.data.pixels.get() + from, rowBytes);
  }
}

}  // namespace

bool ReadVariantRecords(TexStream& file, TexContainer& container) {
  const auto count = static_cast<std::uint32_t>(file.Word());
  if (count > file.left() / kSmallestRecord) {
    ZLOG_ERROR("texture: the variant count is not usable");
    return false;
  }
  for (std::uint32_t i = 0; i < count; ++i) {
    TexContainer::VariantRecord record;
    const bool whole = file.left() >= kSmallestRecord;
    const auto words = file.Words<3>();
    record.group = words[0];
    record.id = words[1];
    record.mode = words[2];
    if (!whole || !ReadText(file, record.json)) {
      ZLOG_ERROR("texture: a variant record does not end");
      return false;
    }
    container.variants.push_back(std::move(record));
  }
  return true;
}

void ChooseVariants(TexContainer& container, const IImageParser::VariantCondition& condition) {
  std::set<std::int32_t> chosenGroups;
  for (const TexContainer::VariantRecord& record : container.variants) {
    nlohmann::json document;
    if (!ParseJsonStrictly(record.json, document).empty() || !document.is_object()) continue;
    const auto wanted = document.find("condition");
    if (wanted == document.end()) continue;

    bool chosen = false;
    if (wanted->is_string()) {
      const auto& text = wanted->get_ref<const std::string&>();
      chosen = condition && condition(text, {});
      container.variantChoices[text] = chosen ? "1" : "0";
    } else if (wanted->is_object()) {
      const auto name = wanted->find("name"), value = wanted->find("condition");
      if (name == wanted->end() || value == wanted->end() || !name->is_string() || !value->is_string()) continue;
      const auto &nameText = name->get_ref<const std::string&>(), &valueText = value->get_ref<const std::string&>();
      chosen = condition && condition(nameText, valueText);
      if (chosen)
        container.variantChoices[nameText] = valueText;
      else
        container.variantChoices.try_emplace(nameText, "$__default");
    }
    if (chosen && chosenGroups.insert(record.group).second) container.chosenPatches[record.id] = record.mode;
  }
}

bool ReadLevelPatches(TexStream& file, const TexContainer& container, std::vector<TexLevelPatch>* patches) {
  if (container.variants.empty()) return true;
  if (file.left() < 4) return false;
  for (auto groups = static_cast<std::uint32_t>(file.Word()); groups > 0; --groups) {
    if (file.left() < 4) return false;
    for (auto count = static_cast<std::uint32_t>(file.Word()); count > 0; --count) {
      if (file.left() < 32) return false;
      const auto [unused, id, x, y, width, height, extra, payload] = file.Words<8>();
      const auto bytes = static_cast<std::uint32_t>(payload);
      if (bytes > file.left()) return false;

      const auto chosen = container.chosenPatches.find(id);
      if (!patches || chosen == container.chosenPatches.end()) {
        if (!file.Skip(bytes)) return false;
        continue;
      }
      TexLevelPatch patch{chosen->second, x, y, ReadBytes(file, bytes)};
      if (!patch.data.pixels) return false;
      patch.data.width = width;
      patch.data.height = height;
      patches->push_back(std::move(patch));
    }
  }
  return true;
}

void ApplyPatches(const TexContainer& container, const TexLevelHead& head, std::vector<TexLevelPatch> patches,
                  std::int32_t formatCode, ImageData& level) {
  if (!level.pixels) return;
  const auto replacement = std::find_if(patches.rbegin(), patches.rend(), [](const TexLevelPatch& patch) {
    return (patch.mode & TexLevelPatch::kWholeLevel) != 0;
  });
  if (replacement != patches.rend()) {
    if (replacement->data.byteSize < level.byteSize) return;
    level.pixels = std::move(replacement->data.pixels);
    level.byteSize = replacement->data.byteSize;
    return;
  }

  const Cells cells = CellsOf(formatCode);
  if (cells.side == 0) return;
  for (TexLevelPatch& patch : patches) {
    const bool blend = (patch.mode & TexLevelPatch::kBlend) != 0;
    if (!FitsInto(patch, level) || patch.data.byteSize == 0 || (blend && formatCode != 0)) continue;
    if (head.lz4) {
      if (!DecompressPatch(patch.data, cells)) continue;
    } else if (container.HoldsEncodedPictures()) {
      const std::int32_t width = patch.data.width, height = patch.data.height;
      if (!DecodePicture(patch.data)) continue;
      patch.data.width = width;
      patch.data.height = height;
    }
    blend ? BlendTexels(patch, level) : CopyCells(patch, cells, level);
  }
}

}  // namespace zadaradud
