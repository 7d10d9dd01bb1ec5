#include "Scene/Text/Glyphs/FillAtlas.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "Platform/Dispatch/Numbers.h"
#include "Platform/Dispatch/Threads.h"
#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Glyphs/PlannedGlyph.h"

namespace zadaradud {
namespace {

struct WantedGlyph {
  const GlyphRun* glyph;
  std::string key;
};

struct NewGlyph {
  const WantedGlyph* wanted;
  PlannedGlyph plan;
};

// Each once, in the order of the text.
std::vector<WantedGlyph> WantedGlyphs(const FaceChain& chain, std::span<const LineRun> lines, GlyphCells& cells) {
  std::vector<std::string> prefixes;
  for (std::size_t i = 0; i < chain.size(); ++i)
    prefixes.push_back(chain[i].name + "#" + dispatch::writeFixed(chain[i].pointSize, 6) + "#");
  std::vector<WantedGlyph> wanted;
  for (const LineRun& line : lines)
    for (const GlyphRun& glyph : line.glyphs)
      if (glyph.visible && cells.try_emplace(GlyphIdOf(glyph)).second)
        wanted.push_back({&glyph, prefixes[glyph.faceIndex] + std::to_string(glyph.glyphIndex)});
  return wanted;
}

// False when some found no room.
bool PlaceMissing(GlyphAtlas& atlas, const FaceChain& chain, std::span<const WantedGlyph> wanted, GlyphCells& cells,
                  std::vector<NewGlyph>& placed) {
  bool roomForAll = true;
  placed.clear();
  for (const WantedGlyph& one : wanted) {
    if ((cells[GlyphIdOf(*one.glyph)] = atlas.Find(one.key))) continue;
    std::optional<PlannedGlyph> plan =
        PlanGlyph(chain[one.glyph->faceIndex], one.glyph->glyphIndex, atlas.distanceField());
    if (!plan) continue;
    if (atlas.Place(plan->cell))
      placed.push_back({&one, *std::move(plan)});
    else
      roomForAll = false;
  }
  return roomForAll;
}

// A field takes milliseconds, and a page of Chinese has hundreds: they are shared out among the processors.
void DrawOutlineFields(std::span<NewGlyph> glyphs) {
  constexpr std::size_t kMostThreads = 8, kFieldsWorthAThread = 4;
  std::atomic<std::size_t> next = 0;
  const auto draw = [&] {
    for (std::size_t i; (i = next++) < glyphs.size();)
      if (PlannedGlyph& plan = glyphs[i].plan; plan.outline.shape) plan.pixels = DistanceFieldOfOutline(plan.outline);
  };
  const std::size_t fields = std::ranges::count_if(glyphs, [](const NewGlyph& g) { return !!g.plan.outline.shape; });
  if (fields == 0) return;
  const std::size_t threads =
      std::min({fields / kFieldsWorthAThread, std::size_t{std::thread::hardware_concurrency()}, kMostThreads});

  std::vector<std::future<void>> helpers;
  while (helpers.size() + 1 < threads)
    helpers.push_back(std::async(std::launch::async, [&draw] {
      dispatch::setThreadName("glyph fields");
      draw();
    }));
  draw();
  for (std::future<void>& helper : helpers) helper.get();
}

}  // namespace

GlyphCells FillAtlas(GlyphAtlas& atlas, const FaceChain& chain, std::span<const LineRun> lines) {
  GlyphCells cells;
  const std::vector<WantedGlyph> wanted = WantedGlyphs(chain, lines, cells);
  std::vector<NewGlyph> added;
  if (!PlaceMissing(atlas, chain, wanted, cells, added)) {
    atlas.Reset();
    PlaceMissing(atlas, chain, wanted, cells, added);
  }

  DrawOutlineFields(added);
  for (auto& [one, plan] : added) {
    const GlyphRun& glyph = *one->glyph;
    if (!plan.outline.shape)
      DrawFromBitmap(plan, *chain[glyph.faceIndex].face, glyph.glyphIndex, atlas.distanceField());
    cells[GlyphIdOf(glyph)] = &atlas.Insert(one->key, std::move(plan.cell), std::exchange(plan.pixels, {}));
  }
  return cells;
}

const GlyphCell* SolidCell(GlyphAtlas& atlas) {
  if (const GlyphCell* const known = atlas.Find("box")) return known;
  GlyphCell cell{.width = 3, .height = 3};
  if (!atlas.Place(cell)) return nullptr;
  return &atlas.Insert("box", cell, std::vector<std::uint8_t>(9 * atlas.channels(), 255));
}

}  // namespace zadaradud
