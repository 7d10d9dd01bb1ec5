#include "Scene/Text/Glyphs/JoinCells.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <numeric>
#include <string>
#include <utility>

#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

using Group = std::vector<std::size_t>;  // of places in the text

// Reads an atlas between its pixels, one channel or three.
class CellReader {
 public:
  CellReader(const GlyphAtlas& atlas, const std::vector<std::uint8_t>& pixels)
      : pixels_(pixels), channels_(atlas.channels()), side_(atlas.size()) {}

  // At a point counted from the cell's top left corner. Nothing lies beside the cell.
  std::array<float, 3> At(const GlyphCell& cell, float x, float y) const {
    const float column = std::floor(x - 0.5f), row = std::floor(y - 0.5f);
    const float across = x - 0.5f - column, down = y - 0.5f - row;
    std::array<float, 3> sum{};
    for (const int i : {0, 1, 2, 3}) {
      const float weight = (i % 2 ? across : 1 - across) * (i / 2 ? down : 1 - down);
      const auto cellX = static_cast<std::int64_t>(column) + i % 2, cellY = static_cast<std::int64_t>(row) + i / 2;
      if (weight == 0 || cellX < 0 || cellY < 0 || cellX >= cell.width || cellY >= cell.height) continue;
      const std::uint8_t* const p = &pixels_[channels_ * ((cell.y + cellY) * side_ + cell.x + cellX)];
      for (std::size_t k = 0; k < sum.size(); ++k) sum[k] += weight * p[channels_ == 1 ? 0 : k];
    }
    return sum;
  }

  // Fields do that `reach` pixels beyond their ink, coverage where both have some.
  bool touch(const PlacedCell& a, const PlacedCell& b, float reach) const {
    const float between = channels_ == 1 ? 0 : (kFieldMargin - reach) * (a.cell->scale + b.cell->scale);
    const float left = std::max(a.left, b.left), right = std::min(a.right(), b.right());
    const float top = std::min(a.top, b.top), bottom = std::max(a.bottom(), b.bottom());
    if (left + between >= right || bottom + between >= top) return false;
    if (channels_ != 1) return true;
    const auto inked = [this](const PlacedCell& at, float x, float y) {
      return At(*at.cell, (x - at.left) / at.cell->scale, (at.top - y) / at.cell->scale)[0] > 0;
    };
    const auto columns = static_cast<int>(right - left), rows = static_cast<int>(top - bottom);
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < columns; ++column) {
        const float x = left + static_cast<float>(column) + 0.5f, y = top - static_cast<float>(row) - 0.5f;
        if (inked(a, x, y) && inked(b, x, y)) return true;
      }
    return false;
  }

 private:
  const std::vector<std::uint8_t>& pixels_;
  const std::size_t channels_, side_;
};

// Calls `visit` with the places of any two cells that may touch. Cells are put into bands as high as the highest of
// them, so those that touch lie in the same band or in the next.
template <class Visit>
void ForEachNearPair(const std::vector<PlacedCell>& cells, const Visit& visit) {
  float height = 1, width = 1;
  for (const PlacedCell& cell : cells) {
    height = std::max(height, cell.top - cell.bottom());
    width = std::max(width, cell.right() - cell.left);
  }
  struct Entry {
    float band, left;
    std::size_t place;
    auto operator<=>(const Entry&) const = default;
  };
  std::vector<Entry> entries;
  for (std::size_t i = 0; i < cells.size(); ++i)
    if (std::isfinite(cells[i].left) && std::isfinite(cells[i].top))
      entries.push_back({std::floor(-cells[i].top / height), cells[i].left, i});
  std::ranges::sort(entries, std::less());
  for (auto one = entries.begin(); one != entries.end(); ++one) {
    const float right = cells[one->place].right();
    const auto visitBand = [&](auto other, float band) {
      constexpr int kMostNeighbours = 64;  // more lie on one heap that nobody can read
      for (int i = 0; i < kMostNeighbours && other != entries.end() && other->band == band && other->left < right; ++i)
        visit(one->place, (other++)->place);
    };
    visitBand(one + 1, one->band);
    visitBand(std::ranges::lower_bound(one, entries.end(), Entry{one->band + 1, one->left - width, 0}, std::less()),
              one->band + 1);
  }
}

// Those whose letters touch, directly or by way of others; none when no two do.
std::vector<Group> GroupsOf(const std::vector<PlacedCell>& cells, const CellReader& reader, float reach) {
  std::vector<std::size_t> groupOf(cells.size());
  std::iota(groupOf.begin(), groupOf.end(), 0);
  const auto leaderOf = [&](std::size_t i) {
    while (groupOf[i] != i) i = groupOf[i] = groupOf[groupOf[i]];
    return i;
  };
  bool anyTouch = false;
  ForEachNearPair(cells, [&](std::size_t i, std::size_t k) {
    if (!reader.touch(cells[i], cells[k], reach)) return;
    groupOf[leaderOf(k)] = leaderOf(i);
    anyTouch = true;
  });
  if (!anyTouch) return {};
  std::vector<Group> groups(cells.size());
  for (std::size_t i = 0; i < cells.size(); ++i) groups[leaderOf(i)].push_back(i);
  std::erase_if(groups, [](const Group& group) { return group.empty(); });
  return groups;
}

float MedianOf(const std::array<float, 3>& c) {
  return std::max(std::min(c[0], c[1]), std::min(std::max(c[0], c[1]), c[2]));
}

// Keeps the field of the letter that covers more. Where two cover alike, reads between their pixels would mix channels
// that have nothing in common, so both give way to their distance.
void Cover(std::uint8_t* pixel, const std::array<float, 3>& field) {
  constexpr float kAlike = 1.5f * 256 / kFieldRange;
  const float ours = MedianOf(field), theirs = MedianOf({float(pixel[0]), float(pixel[1]), float(pixel[2])});
  if (ours < theirs - kAlike) return;
  const bool alike = ours < theirs + kAlike;
  for (std::size_t k = 0; k < field.size(); ++k)
    pixel[k] = static_cast<std::uint8_t>(std::lround(alike ? std::max(ours, theirs) : field[k]));
}

struct JoinedCell {
  PlacedCell place;
  GlyphCell cell;
};

JoinedCell FrameOf(const std::vector<PlacedCell>& cells, const Group& group) {
  PlacedCell first = cells[group.front()];
  GlyphCell frame{.scale = first.cell->scale};
  float right = first.right(), bottom = first.bottom();
  for (const std::size_t i : group) {
    first.left = std::min(first.left, cells[i].left);
    first.top = std::max(first.top, cells[i].top);
    right = std::max(right, cells[i].right());
    bottom = std::min(bottom, cells[i].bottom());
    frame.scale = std::min(frame.scale, cells[i].cell->scale);
  }
  // What is left of a pixel by rounding is none.
  const auto pixels = [&](float side) {
    return static_cast<std::uint32_t>(std::ceil(std::min(side / frame.scale - 0.01f, 2.0f * GlyphAtlas::kLargestSize)));
  };
  frame.width = pixels(right - first.left);
  frame.height = pixels(first.top - bottom);
  return {first, frame};
}

std::vector<std::uint8_t> Joined(const std::vector<PlacedCell>& cells, const Group& group, const JoinedCell& joined,
                                 const CellReader& reader, std::size_t channels) {
  const auto& [place, frame] = joined;
  std::vector<std::uint8_t> picture(channels * frame.width * frame.height);
  for (const std::size_t i : group) {
    const auto& [cell, left, top, rim, letter] = cells[i];
    const float x0 = (left - place.left) / frame.scale, y0 = (place.top - top) / frame.scale;
    const float grown = cell->scale / frame.scale;
    const auto begin = [](float at) { return static_cast<std::uint32_t>(std::max(std::floor(at + 0.01f), 0.0f)); };
    const std::uint32_t right = std::min(frame.width, begin(x0 + grown * static_cast<float>(cell->width)) + 1);
    const std::uint32_t bottom = std::min(frame.height, begin(y0 + grown * static_cast<float>(cell->height)) + 1);
    for (std::uint32_t y = begin(y0); y < bottom; ++y)
      for (std::uint32_t x = begin(x0); x < right; ++x) {
        const std::array<float, 3> read =
            reader.At(*cell, (static_cast<float>(x) + 0.5f - x0) / grown, (static_cast<float>(y) + 0.5f - y0) / grown);
        std::uint8_t* const pixel = &picture[channels * (std::size_t{y} * frame.width + x)];
        if (channels == 1)
          *pixel = std::max(*pixel, static_cast<std::uint8_t>(std::lround(read[0])));
        else
          Cover(pixel, read);
      }
  }
  return picture;
}

}  // namespace

std::unique_ptr<GlyphAtlas> JoinOverlappingCells(std::vector<PlacedCell>& cells, GlyphAtlas& atlas, float reach) {
  const TextAtlasPicture picture = atlas.HandOutPicture();
  const CellReader reader(atlas, *picture.pixels);
  const std::vector<Group> groups = GroupsOf(cells, reader, reach);
  if (groups.empty()) return nullptr;

  auto own = std::make_unique<GlyphAtlas>(atlas.distanceField());
  std::vector<PlacedCell> joinedCells;
  const auto add = [&](const Group& group, bool rim, bool letter) {
    const bool alone = group.size() == 1;
    const GlyphCell& first = *cells[group.front()].cell;
    const std::string key =
        alone ? std::to_string(first.x) + "," + std::to_string(first.y) : std::to_string(joinedCells.size());
    JoinedCell joined = FrameOf(cells, group);
    joined.place.rim = rim;
    joined.place.letter = letter;
    joined.place.cell = own->Find(key);
    if (!joined.place.cell) {
      if (alone) joined.cell = first;
      if (!own->Place(joined.cell)) return false;
      const std::vector<std::uint8_t> pixels = Joined(cells, group, joined, reader, atlas.channels());
      joined.place.cell = &own->Insert(key, std::move(joined.cell), pixels);
    }
    joinedCells.push_back(joined.place);
    return true;
  };
  for (const Group& group : groups) {
    Group letters, emoji;
    for (const std::size_t i : group) (cells[i].cell->color ? emoji : letters).push_back(i);
    const bool apart = group.size() > 1 && !emoji.empty();
    if (!add(group, true, !apart)) return nullptr;
    if (apart && !letters.empty() && !add(letters, false, true)) return nullptr;
    for (const std::size_t i : emoji)
      if (apart && !add({i}, false, true)) return nullptr;
  }
  cells = std::move(joinedCells);
  return own;
}

}  // namespace zadaradud
