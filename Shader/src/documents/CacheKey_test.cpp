#include "documents/CacheKey.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "base/Sha256.h"
#include "documents/TestRequest.h"

namespace xlat::cache_key {
namespace {

std::string digest(std::string_view text, std::size_t piece) {
  sha256::Sha256 hash;
  for (; !text.empty(); text.remove_prefix(std::min(piece, text.size()))) hash.update(text.substr(0, piece));
  return sha256::to_hex(hash.finalize());
}

TEST(Sha256, GivesTheKnownDigestsHoweverTheTextArrives) {
  EXPECT_EQ(digest("", 1), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_EQ(digest("abc", 3), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  const std::string million(1000000, 'a');
  for (const std::size_t piece : {1u, 55u, 64u, 119u, 1000000u})
    EXPECT_EQ(digest(million, piece), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
}

TEST(CacheKey, ChangesWithWhateverDecidesTheProgram) {
  request::ShaderRequest base = program_request("v", "f");
  base.textures = {{.slot = 1, .enabled = true}, {.slot = 2}};
  base.properties = {{"a", 1.0}, {"b", true}};
  const StageKeyInput stages[] = {{request::StageKind::Vertex, "prepared", "legal"}};
  const auto key = [&](const request::ShaderRequest& request,
                       std::vector<request::Combo> combos = {{"A", "1"}, {"B", ""}}) {
    return program_key("identity", valid(request), std::move(combos), stages);
  };
  const std::string first = key(base);
  EXPECT_EQ(first.size(), 32u);

  auto reordered = base;
  std::swap(reordered.textures[0], reordered.textures[1]);
  EXPECT_EQ(key(reordered, {{"B", ""}, {"A", "1"}}), first);

  std::set<std::string> keys = {first, key(base, {{"A", "1"}}), key(base, {{"A", ""}, {"B", "1"}}),
                                program_key("other", valid(base), {}, stages),
                                program_key("identity", valid(base), {{"A", "1"}, {"B", ""}}, {})};
  const auto add = [&](auto change) {
    auto changed = base;
    change(changed);
    keys.insert(key(changed));
  };
  add([](auto& r) { std::swap(r.properties[0], r.properties[1]); });
  add([](auto& r) { r.properties[0].value = std::array<double, 2>{1, 1}; });
  add([](auto& r) { r.textures[0].sample_count = 1; });
  add([](auto& r) { r.textures[0].video_planes = request::VideoPlanes::Nv12Biplanar; });
  add([](auto& r) { r.cached_for_scene = ""; });
  add([](auto& r) { r.point_geometry = request::PointGeometry{"g", "a_Index", 4}; });
  add([](auto& r) { r.stages[0].source = "w"; });
  EXPECT_EQ(keys.size(), 12u);
}

}  // namespace
}  // namespace xlat::cache_key
