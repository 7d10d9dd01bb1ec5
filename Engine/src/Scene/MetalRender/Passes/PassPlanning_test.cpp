#include <gmock/gmock.h>

#include "Scene/MetalRender/Passes/DepthSharing.h"
#include "Scene/MetalRender/Passes/UnreadWork.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Optional;

using Passes = std::vector<ScenePassDescription>;

ScenePassDescription pass(MetalPassKind kind, std::string target) {
  ScenePassDescription pass;
  pass.kind = kind;
  pass.target = std::move(target);
  return pass;
}

ScenePassDescription clear(std::string target) {
  ScenePassDescription clear = pass(MetalPassKind::Clear, std::move(target));
  clear.loadAction = gpu::Load::Clear;
  return clear;
}

ScenePassDescription copy(std::string source, std::string target) {
  ScenePassDescription copy = pass(MetalPassKind::Copy, std::move(target));
  copy.source = std::move(source);
  return copy;
}

ScenePassDescription draw(std::string target, std::vector<std::string> textures = {}) {
  ScenePassDescription draw = pass(MetalPassKind::Draw, std::move(target));
  draw.textures = std::move(textures);
  draw.loadAction = gpu::Load::Load;
  return draw;
}

ScenePassDescription depthDraw(std::string target) {
  ScenePassDescription draw = metal::draw(std::move(target));
  draw.depthTest = true;
  return draw;
}

// Which passes keep the depth of their target attached.
std::vector<std::size_t> sharing(Passes passes, bool transparentSorting = false) {
  ShareDepthAttachments(passes, transparentSorting);
  std::vector<std::size_t> sharing;
  for (std::size_t i = 0; i < passes.size(); ++i) {
    if (passes[i].keepsSharedDepth) sharing.push_back(i);
  }
  return sharing;
}

TEST(DepthSharing, JoinsDrawsBetweenDepthTestedOnes) {
  const Passes run{draw("t"), depthDraw("t"), draw("t"), depthDraw("t"), draw("t")};
  EXPECT_THAT(sharing(run), ElementsAre(2));
  EXPECT_THAT(sharing(run, true), IsEmpty());

  Passes multisampled = run;
  multisampled[0].sampleCount = 4;
  EXPECT_THAT(sharing(multisampled), IsEmpty());

  // A clear, or a draw elsewhere, ends the run; what is left of it must still test depth somewhere.
  EXPECT_THAT(sharing({depthDraw("t"), clear("t"), draw("t"), draw("u"), depthDraw("t")}), IsEmpty());
  EXPECT_THAT(sharing({depthDraw("t"), draw("u"), draw("t"), depthDraw("t")}), ElementsAre(2));
}

const PassTest kAlways = [](std::size_t) { return true; };
const PassTest kNever = [](std::size_t) { return false; };

TEST(UnreadClears, FindsWhoLooksAtAClearedImage) {
  const auto readers = [](const Passes& passes, std::vector<std::size_t> order = {}) {
    return PlanUnreadClears(passes, order, kAlways, kNever);
  };
  EXPECT_THAT(readers({clear("a"), draw("b", {"a"}), draw("a"), clear("a"), draw("b", {"a"})})[0],
              Optional(ElementsAre(1, 2)));
  EXPECT_THAT(readers({clear("a"), draw("b")})[0], Optional(IsEmpty()));
  EXPECT_EQ(readers({clear("a"), copy("a", "b"), clear("a")})[0], std::nullopt);
  // The next frame begins with what this one left.
  EXPECT_EQ(readers({draw("b", {"a"}), clear("a")})[1], std::nullopt);
  EXPECT_THAT(readers({clear("a"), draw("b", {"a"}), clear("a"), draw("c", {"a"})})[2], Optional(ElementsAre(3)));
  EXPECT_THAT(readers({draw("b", {"a"}), clear("a")}, {1, 0})[1], Optional(ElementsAre(0)));
  EXPECT_EQ(readers({clear("a"), draw("b")}, {0})[0], std::nullopt);

  ScenePassDescription clearingDraw = draw("a");
  clearingDraw.loadAction = gpu::Load::Clear;
  const Passes passes{clear("a"), clearingDraw, draw("b", {"a"})};
  EXPECT_THAT(PlanUnreadClears(passes, {}, kAlways, kAlways),
              ElementsAre(Optional(IsEmpty()), Optional(ElementsAre(2)), std::nullopt));
  EXPECT_THAT(PlanUnreadClears(passes, {}, kNever, kAlways), ElementsAre(std::nullopt, std::nullopt, std::nullopt));
}

TEST(UnreadCopies, FindsTheDrawsThatNeedACopy) {
  const auto readers = [](const Passes& passes) { return PlanUnreadCopies(passes, {}, kAlways); };
  EXPECT_THAT(readers({copy("a", "b"), draw("c", {"b"}), draw("d"), draw("e", {"b"})})[0], Optional(ElementsAre(1, 3)));
  EXPECT_EQ(readers({copy("a", "b")})[0], std::nullopt);
  EXPECT_EQ(readers({draw("c", {"b"}), copy("a", "b"), draw("c", {"b"})})[1], std::nullopt);
  EXPECT_EQ(readers({copy("a", "b"), draw("c", {"b"}), draw("b")})[0], std::nullopt);
  EXPECT_EQ(readers({copy("a", "b"), draw("c", {"b"}), copy("b", "d")})[0], std::nullopt);
}

}  // namespace
}  // namespace zadaradud::metal
