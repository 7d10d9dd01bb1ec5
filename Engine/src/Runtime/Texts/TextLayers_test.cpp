#include "Runtime/Texts/TextLayers.h"

#include <gmock/gmock.h>

#include <atomic>
#include <semaphore>
#include <stdexcept>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

// Layouts are as wide as their text is long, and each is built only when the test lets it.
class TextLayersTest : public ::testing::Test {
 protected:
  TextLayersTest() { texts_.RegisterTextLayer("clock", {}, {}); }
  ~TextLayersTest() override { mayFinish_.release(100); }

  void Write(const char* text) {
    texts_.SetNodeText("clock", text);
    texts_.PumpTextLayerCache();
  }
  void FinishAll() {
    mayFinish_.release(10);
    texts_.WaitForTextLayout();
    texts_.PumpTextLayerCache();
  }
  float Width() { return texts_.FindTextLayer("clock")->layout().size.x(); }

  SceneRuntimeContext context_{{}};
  std::counting_semaphore<> began_{0}, mayFinish_{0}, woken_{0};
  std::vector<std::string> built_;
  TextLayers texts_{context_, [this](const TextLayerState& state) {
                      began_.release();
                      mayFinish_.acquire();
                      if (state.text == "bad") throw std::runtime_error("no memory");
                      built_.push_back(state.text);
                      TextGlyphBuild build{.distanceField = TextUsesDistanceField(state)};
                      build.layout.size = {static_cast<float>(state.text.size()), 1};
                      return build;
                    }};
};

TEST_F(TextLayersTest, FramesGoOnWhileATextIsBuiltAndOnlyItsLastChangeWaits) {
  texts_.SetContentWakeHandler([this] { woken_.release(); });
  Write("1");
  began_.acquire();
  for (const char* text : {"22", "333", "333"}) Write(text);
  EXPECT_EQ(Width(), 0);

  mayFinish_.release();
  woken_.acquire();
  texts_.PumpTextLayerCache();
  EXPECT_EQ(Width(), 1);
  EXPECT_TRUE(texts_.TextLayoutInFlight());

  FinishAll();
  EXPECT_THAT(built_, ElementsAre("1", "333"));
  EXPECT_EQ(context_.layers->NodeSize("clock").x(), 3);
  EXPECT_FALSE(texts_.TextLayoutInFlight());
}

TEST_F(TextLayersTest, GlyphsOfTheOtherKindAreNotShown) {
  Write("1");
  began_.acquire();
  texts_.FindTextLayer("clock")->SetDistanceField(true);
  FinishAll();
  EXPECT_EQ(Width(), 0);
  FinishAll();
  EXPECT_EQ(Width(), 1);
}

TEST_F(TextLayersTest, AHiddenTextIsLaidOutWithoutAFrameForIt) {
  SceneNode node;
  node.visible = false;
  context_.nodes->RegisterNode("clock", &node);
  texts_.SetContentWakeHandler([this] { woken_.release(); });
  Write("22");
  EXPECT_FALSE(texts_.TextLayoutInFlight());
  FinishAll();
  EXPECT_EQ(context_.layers->NodeSize("clock").x(), 2);

  Write("333");
  node.visible = true;
  EXPECT_TRUE(texts_.TextLayoutInFlight());
  texts_.StopTextWorker();
  EXPECT_FALSE(woken_.try_acquire());
}

TEST_F(TextLayersTest, AFailedBuildKeepsTheGlyphsAndLetsTheSceneRest) {
  testing::LogCapture log;
  for (const char* text : {"22", "bad"}) Write(text), FinishAll();
  EXPECT_THAT(log.Take(), ElementsAre("1 the text of clock could not be laid out: no memory"));
  EXPECT_EQ(Width(), 2);
  EXPECT_FALSE(texts_.TextLayoutInFlight());
  Write("333"), FinishAll();
  EXPECT_EQ(Width(), 3);
}

TEST_F(TextLayersTest, WhatWasBuiltForAForgottenLayerNeverReachesItsSuccessor) {
  Write("1");
  began_.acquire();
  texts_.ForgetLayer("clock");
  EXPECT_FALSE(texts_.SetNodeText("clock", "1"));
  texts_.RegisterTextLayer("clock", {}, {});
  texts_.SetNodeText("clock", "22");
  FinishAll();
  EXPECT_EQ(Width(), 0);
}

TEST(TextValues, TheTextFollowsItsLastValueAndAScriptLearnsWhatItWrote) {
  SceneRuntimeContext context({});
  TextLayers& texts = *context.texts;
  texts.RegisterTextLayer("clock", {}, {});
  auto owned = std::make_unique<DynamicValue>(1), last = std::make_unique<DynamicValue>(2);
  DynamicValue &replaced = *owned, &value = *last;
  texts.RegisterTextValue("clock", std::move(owned), true);
  texts.RegisterTextValue("clock", std::move(last), false);
  replaced.update(3);
  texts.ApplyTextValueBindings();
  EXPECT_EQ(texts.NodeText("clock"), "1");
  value.update(4);
  texts.ApplyTextValueBindings();
  EXPECT_EQ(texts.NodeText("clock"), "4");

  const OwnTextWrite own(context, value);
  texts.SetNodeText("clock", "mine");
  {
    const OwnTextWrite inner(context, replaced);
    texts.SetNodeText("clock", "another's");
    EXPECT_FALSE(inner.writtenText());
  }
  EXPECT_EQ(own.writtenText(), "mine");
}

}  // namespace
}  // namespace zadaradud
