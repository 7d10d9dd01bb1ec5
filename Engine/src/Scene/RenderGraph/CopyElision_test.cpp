#include "Scene/RenderGraph/CopyElision.h"

#include <gmock/gmock.h>

namespace zadaradud::render {
namespace {

using Kind = ElisionPassDesc::Kind;

const ElisionPassDesc kDrawA{Kind::Draw, "a", {}};
const ElisionPassDesc kCopy{Kind::Copy, "b", {"a"}, true};
const ElisionPassDesc kReadB{Kind::Draw, "c", {"b"}};

TEST(CopyElision, KeepsACopyOnlyWhereItsOwnContentMatters) {
  ElisionPassDesc otherFormat = kCopy, ownTexture = kCopy;
  otherFormat.aliasable = false;
  ownTexture.noAlias = true;
  const struct {
    const char* what;
    std::vector<ElisionPassDesc> passes;
    std::size_t copy;
    CopyPlan plan;
  } cases[] = {
      {"read later", {kDrawA, kCopy, kReadB}, 1, CopyPlan::Alias},
      {"never read", {kDrawA, otherFormat}, 1, CopyPlan::Drop},
      {"shown", {kDrawA, kCopy, {Kind::Output, "", {"b"}}}, 1, CopyPlan::Alias},
      {"read earlier, in the next frame", {kReadB, kDrawA, kCopy}, 2, CopyPlan::Keep},
      {"source drawn again", {kDrawA, kCopy, kDrawA, kReadB}, 1, CopyPlan::Keep},
      {"destination drawn into", {kDrawA, kCopy, {Kind::Draw, "b", {}}, kReadB}, 1, CopyPlan::Keep},
      {"another format", {kDrawA, otherFormat, kReadB}, 1, CopyPlan::Keep},
      {"a texture of its own", {kDrawA, ownTexture, kReadB}, 1, CopyPlan::Keep},
      {"onto itself", {{Kind::Copy, "a", {"a"}, true}}, 0, CopyPlan::Keep},
  };
  for (const auto& c : cases) EXPECT_EQ(PlanCopyElision(c.passes)[c.copy], c.plan) << c.what;
}

TEST(CopyElision, FollowsAliasesToTheEndAndOutOfCircles) {
  EXPECT_EQ(ResolveCopyAliasKey({{"a", "b"}, {"b", "c"}}, "a"), "c");
  EXPECT_EQ(ResolveCopyAliasKey({{"a", "b"}}, "x"), "x");
  EXPECT_EQ(ResolveCopyAliasKey({{"a", "b"}, {"b", "a"}}, "a"), "b");
}

}  // namespace
}  // namespace zadaradud::render
