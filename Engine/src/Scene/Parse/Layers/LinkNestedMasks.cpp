#include <algorithm>
#include <bit>
#include <cstdint>

#include "Scene/Parse/Models/MdlMesh.h"

namespace zadaradud {

namespace {

using Masks = std::vector<WPMdl::Mesh::MaskBlock>;

// For each mask the first other one whose outer parts hold all its inner parts, or -1. 64 candidates are tried at once:
// a part knows in one word which of them have it. Files with thousands of long lists would take minutes otherwise.
std::vector<std::int32_t> FindMasksAround(const Masks& masks) {
  std::vector<std::uint32_t> parts;
  for (const auto& mask : masks) parts.insert(parts.end(), mask.outerParts.begin(), mask.outerParts.end());
  std::ranges::sort(parts);
  parts.erase(std::unique(parts.begin(), parts.end()), parts.end());
  // The last place is for parts that no mask has outside.
  const auto places = [&](const std::vector<std::uint32_t>& list) {
    std::vector<std::uint32_t> found;
    for (const std::uint32_t part : list) {
      const auto at = std::ranges::lower_bound(parts, part);
      found.push_back(
          static_cast<std::uint32_t>((at != parts.end() && *at == part ? at : parts.end()) - parts.begin()));
    }
    return found;
  };
  std::vector<std::vector<std::uint32_t>> inner;
  for (const auto& mask : masks) inner.push_back(places(mask.innerParts));

  std::vector<std::int32_t> around(masks.size(), -1);
  for (std::size_t first = 0; first < masks.size(); first += 64) {
    std::vector<std::uint64_t> having(parts.size() + 1);
    for (std::size_t i = first; i < std::min(first + 64, masks.size()); ++i)
      for (const std::uint32_t place : places(masks[i].outerParts)) having[place] |= std::uint64_t{1} << (i - first);
    for (std::size_t i = 0; i < masks.size(); ++i) {
      if (around[i] >= 0 || inner[i].empty()) continue;
      std::uint64_t candidates = i / 64 == first / 64 ? ~(std::uint64_t{1} << (i % 64)) : ~std::uint64_t{0};
      for (const std::uint32_t place : inner[i])
        if ((candidates &= having[place]) == 0) break;
      if (candidates != 0) around[i] = static_cast<std::int32_t>(first) + std::countr_zero(candidates);
    }
  }
  return around;
}

}  // namespace

void LinkNestedMasks(Masks& masks) {
  const std::vector<std::int32_t> around = FindMasksAround(masks);
  for (std::int32_t i = 0; i < static_cast<std::int32_t>(masks.size()); ++i) {
    // Those before it have no cycle and those after it no parent yet, so only the mask itself can close one.
    std::int32_t outer = around[i];
    while (outer >= 0 && outer != i) outer = masks[outer].parent;
    masks[i].parent = outer == i ? -1 : around[i];
  }
}

}  // namespace zadaradud
