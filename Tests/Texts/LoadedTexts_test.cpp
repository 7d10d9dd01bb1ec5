// Text layers of a loaded scene, as scripts and the user change them. Nothing is drawn.
#include <gmock/gmock.h>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextStyles.h"
#include "Scene/IImageParser.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Text/TextMesh.h"
#include "Tests/Texts/TestLoadedText.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::Contains;
using ::testing::HasSubstr;
using testing::LoadedText;
using ::testing::UnorderedElementsAre;

json Follows(const char* property, json value) { return {{"user", property}, {"value", std::move(value)}}; }

json RisingTo(float end) {
  const json keys = {{{"frame", 0}, {"value", 0}}, {{"frame", 10}, {"value", end}}};
  return {{"c0", keys}, {"c1", keys}, {"c2", keys}, {"options", {{"fps", 10}, {"length", 10}, {"mode", "single"}}}};
}

TEST(TextStyles, MembersAreWrittenAndReadAsTexts) {
  const struct {
    const char *member, *value;
    bool accepted;
    const char* read;
  } steps[] = {
      {"pointsize", "12px", true, "12"},
      {"pointsize", "-3", false, "12"},
      {"pointsize", "1e39", false, "12"},
      {"maxwidth", "0.1", true, "0.1"},
      {"maxwidth", "16777217", true, "16777216"},
      {"maxwidth", "1 px", false, "16777216"},
      {"maxrows", "3.7", true, "3"},
      {"maxrows", "1e10", false, "3"},
      {"maxrows", "-1", true, "-1"},
      {"limitwidth", "true", false, "0"},
      {"padding", " 4 2 ", true, "4 2"},
      {"padding", "5,2", false, "4 2"},
      {"padding", "5 2 1", false, "4 2"},
      {"outlinecolor", "1 nan 0", false, "0 0 0"},
      {"backgroundcolor", "1 0.5 0.1", true, "1 0.5 0.10000000149011612"},
      {"horizontalalign", "middle", true, "left"},
      {"verticalalign", "middle", true, "center"},
      {"anchor", "top", true, "top"},
      {"anchor", "Top", true, "none"},
      {"depthtest", "yes", true, "disabled"},
      {"colour", "1", false, "?"},
  };
  LoadedText text(json::object());
  for (const auto& step : steps) {
    EXPECT_EQ(text.set(step.member, step.value), step.accepted) << step.member << " " << step.value;
    EXPECT_EQ(text.get(step.member), step.read);
  }
}

TEST(TextStyles, MaterialsAndGlyphsGoOverToDistanceFieldsTogether) {
  LoadedText text(json{{"color", "1 0 0"}, {"alpha", 0.5}});
  for (const bool on : {true, false}) {
    ASSERT_TRUE(text.set("outline", on ? "1" : "0"));
    EXPECT_EQ(text.shaderReadsFields(), !on);
    text.settle();
    EXPECT_EQ(text.shaderReadsFields(), on);
    EXPECT_EQ(text.atlasHoldsFields(), on);
    EXPECT_TRUE(text->changes->ConsumeSceneGraphMutationFlag());
    EXPECT_EQ(text.material(kGlyphSlot)->constants.at("g_Color4"), ShaderValue({1, 0, 0, 0.5f}));
  }
}

TEST(TextStyles, AStyleWithoutMaterialsChangesNothing) {
  LoadedText text(json::object());
  text.files.folder.Write("materials/fonts/fontbackground.json", "{}");
  EXPECT_FALSE(text.set("opaquebackground", "1"));
  EXPECT_EQ(text.get("opaquebackground"), "0");
  EXPECT_FALSE(text->texts->TextLayoutInFlight());
}

TEST(TextLayer, ABackgroundThatComesLaterFollowsEveryKindOfAlphaWhileItShows) {
  const json alphas[] = {0, Follows("alpha", 0), {{"value", 0}, {"animation", RisingTo(1)}}};
  for (const json& alpha : alphas) {
    SCOPED_TRACE(alpha.dump());
    LoadedText text(json{{"alpha", alpha}, {"padding", 10}}, {{"alpha", RuntimeScalarValue::Float(0.0f)}});
    const auto fadeTo = [&text](float to) {
      text->layers->SetNodeAlpha(text.name(), to);
      text->properties->ApplyProjectProperties({{"alpha", RuntimeScalarValue::Float(to)}});
      text.settle(0.5);
      EXPECT_NEAR(text.constant(kGlyphSlot, "g_Color4", 3), to, 0.01);
    };
    const float bare = text->layers->NodeSize(text.name()).x();
    ASSERT_TRUE(text.set("opaquebackground", "1"));
    const SceneMaterial& background = *text.material(kTextCardSlot);
    fadeTo(0.5f);
    EXPECT_NEAR(background.constants.at("g_Alpha")[0], 0.5f, 0.01);
    EXPECT_EQ(text->layers->NodeSize(text.name()).x(), bare + 20);

    ASSERT_TRUE(text.set("opaquebackground", "0"));
    fadeTo(1);
    EXPECT_FALSE(text.material(kTextCardSlot));
    EXPECT_NEAR(background.constants.at("g_Alpha")[0], 0.5f, 0.01);
  }
}

TEST(TextLayer, ItsColourIsThatOfItsGlyphsNotOfItsBackground) {
  const json colours[] = {"0 0 0", {{"value", "0 0 0"}, {"animation", RisingTo(1)}}};
  for (const json& colour : colours) {
    LoadedText text(json{{"color", colour}, {"opaquebackground", true}, {"backgroundcolor", "0 0 1"}});
    EXPECT_EQ(text->layers->NodeColor(text.name()), Vector3f{});
    EXPECT_TRUE(text->layers->SetNodeColor(text.name(), {1, 0.5f, 0}));
    EXPECT_EQ(text->layers->NodeColor(text.name()), (Vector3f{1, 0.5f, 0}));
    EXPECT_EQ(text.constant(kGlyphSlot, "g_Color4", 1), 0.5f);
    EXPECT_EQ(text.material(kTextCardSlot)->constants.at("g_Color"), ShaderValue({0, 0, 1}));
  }
}

TEST(TextLayer, StyleValuesFollowTheUserLiveAndSwitchesByANewLoad) {
  PropertyMap values{{"on", RuntimeScalarValue::Bool(true)},
                     {"size", RuntimeScalarValue::Float(7.68f)},
                     {"number", RuntimeScalarValue::Float(1.0f)},
                     {"colour", RuntimeScalarValue::String("0 0 0")}};
  LoadedText text(json{{"outline", Follows("on", false)},
                       {"pointsize", Follows("size", 50)},
                       {"outlinethickness", Follows("number", 9)},
                       {"brightness", Follows("number", 9)},
                       {"outlinecolor", Follows("colour", "1 1 1")},
                       {"opaquebackground", true},
                       {"backgroundcolor", Follows("colour", "1 1 1")},
                       {"backgroundbrightness", Follows("number", 9)}},
                  values);
  EXPECT_THAT(text->properties->LoadOnlyProperties(), UnorderedElementsAre("on", "size"));
  values["number"] = RuntimeScalarValue::Float(3.0f);
  values["colour"] = RuntimeScalarValue::String("0 0.5 0");
  text->properties->ApplyProjectProperties(values);
  EXPECT_FLOAT_EQ(text.constant(kColorGlyphSlot, "g_RenderVar0", 1), 3);
  EXPECT_EQ(text.constant(kGlyphSlot, "g_RenderVar1", 1), 0.5f);
  EXPECT_FALSE(text->texts->TextLayoutInFlight());
  // Brightness counts only in high dynamic range.
  EXPECT_EQ(text.constant(kGlyphSlot, "g_Color4", 0), 1);
  EXPECT_EQ(text.constant(kTextCardSlot, "g_Color", 1), 0.5f);
}

TEST(TextLayer, IsDrawnDirectlyWhileNoEffectShows) {
  LoadedText text(json{{"colorBlendMode", 31}, {"effects", {{{"file", "effects/negative.json"}}}}});
  const TextEffectGate& gate = *text->textCards->FindTextEffectGate(text.name());
  const float padded = text->layers->NodeSize(text.name()).x();
  for (const bool shows : {false, true}) {
    gate.effects.at(0)->visible = shows;
    text->textCards->RefreshTextEffectGates(*gate.effects[0]);
    text.settle();
    EXPECT_EQ(gate.effectLayer->bypassed, !shows);
    EXPECT_EQ(text.node().camera.empty(), !shows);
    EXPECT_EQ(text.material(kTextCardSlot) != nullptr, shows);
    EXPECT_EQ(text.material(kGlyphSlot)->blendMode, shows ? BlendMode::Translucent : BlendMode::Additive);
    EXPECT_EQ(text->layers->NodeSize(text.name()).x(), shows ? padded : padded - 64);
  }
}

TEST(TextLayer, NeverComesBackWithTheWordsThatItHadBeforeItWasHidden) {
  LoadedText text(json::object());
  TextLayers& texts = *text->texts;
  const auto letters = [&text] {
    return (*text.node().mesh->submeshes)[kGlyphSlot].indexArrays.front().indexCount / 6;
  };
  const auto frame = [&texts](bool waits) {
    if (waits) texts.WaitForTextLayout();
    texts.PumpTextLayerCache();
    return texts.TextLayoutInFlight();
  };
  text.node().visible = false;
  frame(false);
  texts.SetNodeText(text.name(), "Hello you");
  frame(false);
  text.node().visible = true;
  EXPECT_FALSE(frame(true));
  EXPECT_EQ(letters(), 8);

  text.node().visible = false;
  frame(false);
  text.node().visible = true;
  texts.SetNodeText(text.name(), "Good day");
  EXPECT_TRUE(frame(false));
  EXPECT_EQ(letters(), 0);
  frame(true);
  EXPECT_EQ(letters(), 7);
}

TEST(TextLayer, ItsTargetsGrowWithItUpToWhatEveryDeviceHas) {
  LoadedText text(json{{"effects", {{{"file", "effects/halved.json"}}}}}, {}, json::object(),
                  {{{"image", "models/mirrored.json"},
                    {"size", "10 10"},
                    {"instance", {{"textures", {"_rt_imageLayerComposite_1_a"}}}}}});
  text->texts->SetNodeText(text.name(), std::string(500, 'W'));
  text.settle();
  EXPECT_TRUE(text->changes->ConsumeRenderTargetResizeFlag());
  for (const auto& [name, width] : {std::pair("_rt_effect_pingpong_b___effect_layer_1", 4096),
                                    {"_rt_half_1_0_named", 2048},
                                    {"_rt_imageLayerComposite_1", 4096}})
    EXPECT_EQ(text.scene->renderTargets.at(name).baseWidth, width) << name;
}

TEST(TextLayer, TestsDepthOnlyInASceneThatHasSome) {
  const json deep = {{"orthogonalprojection", nullptr}};
  EXPECT_FALSE(LoadedText(json::object()).material(kGlyphSlot)->depthTest);
  LoadedText text(json{{"opaquebackground", true}, {"msdf", true}}, {}, deep);
  for (const bool tests : {true, false}) {
    ASSERT_TRUE(text.set("depthtest", tests ? "enabled" : "disabled"));
    for (const std::size_t slot : {kTextCardSlot, kGlyphSlot, kColorGlyphSlot}) {
      EXPECT_EQ(text.material(slot)->depthTest, tests);
      EXPECT_FALSE(text.material(slot)->depthWrite);
    }
  }
}

TEST(TextFonts, AFileIsReadOnceHoweverItIsNamed) {
  LoadedText text(json{{"font", "fonts/own.otf"}});
  const auto state = [&text](const std::string& layer) { return text->textStyles->NodeTextState(layer).value(); };
  const TextLayerState loaded = state(text.name());
  ASSERT_EQ(loaded.fontSource, "asset");
  const std::string made = text->textStyles->CreateTextLayer(R"({"font": "/assets/fonts/own.otf"})", "");
  EXPECT_EQ(state(made).fontData.serial(), loaded.fontData.serial());

  EXPECT_TRUE(text.set("font", "Verdana"));
  EXPECT_EQ(state(text.name()).fontFamily, "arial");
  EXPECT_FALSE(state(text.name()).fontData);
  EXPECT_TRUE(text.set("font", "assets/fonts/own.otf"));
  EXPECT_EQ(state(text.name()).fontData.serial(), loaded.fontData.serial());
}

TEST(CreatedTexts, StandBesideTheirCreatorAndTakeTheirAtlasesAlong) {
  LoadedText text(json{{"parent", 2}}, {}, json::object(), {{{"name", "group"}}});
  const std::string made =
      text->textStyles->CreateTextLayer(R"({"name": "mine", "parent": 1, "text": null})", text.name());
  ASSERT_EQ(made, "__we_text_1073741824");
  EXPECT_EQ(text->nodes->FindNode(made)->Parent(), text.node().Parent());
  EXPECT_TRUE(text.scene->imageSource->PublishedRevision(TextAtlasName(made)));

  EXPECT_TRUE(text->runtimeLayers->DestroyLayer(made, nullptr));
  text->changes->ConsumeSceneGraphMutationFlag();
  text.settle();
  EXPECT_FALSE(text.scene->imageSource->PublishedRevision(TextAtlasName(made)));
  EXPECT_FALSE(text.scene->imageSource->PublishedRevision(TextColorAtlasName(made)));
}

TEST(CreatedTexts, AreRefusedWhenTheyCannotBeReadOrDrawn) {
  LoadedText text(json::object());
  testing::LogCapture log;
  const std::string deep = R"({"text": )" + std::string(600, '[') + std::string(600, ']') + "}";
  for (const std::string& description : {std::string("[]"), std::string("{"), deep})
    EXPECT_EQ(text->textStyles->CreateTextLayer(description, ""), "");
  text.files.folder.Write("materials/fonts/basefontrgba.json", "{}");
  EXPECT_EQ(text->textStyles->CreateTextLayer("{}", ""), "");
  const std::vector<std::string> lines = log.Take();
  EXPECT_THAT(lines, Contains(HasSubstr("the font materials cannot be loaded")));
  EXPECT_THAT(lines, Contains(HasSubstr("could not be built")));
}

}  // namespace
}  // namespace zadaradud
