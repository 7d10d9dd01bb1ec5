#include "Scene/MetalRender/Passes/DepthSharing.h"

#include <gmock/gmock.h>

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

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

ScenePassDescription draw(std::string target) {
  ScenePassDescription draw = pass(MetalPassKind::Draw, std::move(target));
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

}  // namespace
}  // namespace zadaradud::metal
