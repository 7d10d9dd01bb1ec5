#include "Scene/Parse/Materials/LoadMaterial.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <bit>

#include "Runtime/Events/AudioResponse.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/Parse/Textures/TestTextures.h"
#include "Shader/FallbackSources.h"
#include "Shader/SceneMetalProgram.h"

namespace zadaradud {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::Pair;

class LoadMaterialTest : public testing::MaterialTest {
 protected:
  void WritePng(const std::string& name, const std::string& size) {
    assets_.Write("materials/" + name + ".png", testing::OutputOf("convert -size " + size + " xc:red png:-"));
  }
  bool Load(std::string_view pass, const MaterialLoadOptions& options = {}) {
    material_ = {};
    loaded_ = {};
    return LoadMaterial(ctx_, Record(pass), material_, loaded_, options);
  }

  SceneMaterial material_;
  LoadedMaterial loaded_;
};

// Samples the slots 0 to 4.
constexpr const char* kSampler =
    "uniform sampler2D g_Texture0;\nuniform sampler2D g_Texture1;\nuniform sampler2D g_Texture2;\n"
    "uniform sampler2D g_Texture3; // {\"material\":\"mask\",\"default\":\"grey\"}\nuniform sampler2D g_Texture4;\n"
    "uniform float u_Turn; // {\"material\":\"turn\",\"default\":0.5}\n"
    "void main() { vec2 at = vec2(u_Turn, 0.5); gl_FragColor = texSample2D(g_Texture0, at) + texSample2D(g_Texture1, "
    "at) + texSample2D(g_Texture2, at) + texSample2D(g_Texture3, at) + texSample2D(g_Texture4, at); }\n";

TEST_F(LoadMaterialTest, BindsEachSlotToWhatItNames) {
  WriteShader("sampler", kSampler);
  WritePng("sky", "6x4");
  WritePng("grey", "2x8");
  ctx_.globalShaderValues["g_LightAmbientColor"] = {1, 2, 3};
  material_.constants["kept"] = 1.0f;
  ASSERT_TRUE(Load(R"("shader": "sampler", "textures": ["sky", "_rt_FullFrameBuffer", "_rt_gone", "", "", "sky"],
                       "blending": "additive", "cullmode": "normal", "depthtest": "enabled",
                       "constantshadervalues": {"turn": 0.25, "unknown": 1})"));

  // What was named in vain stays empty, what was never named gets the placeholder, and slot 5 isn't sampled.
  EXPECT_THAT(material_.textures, ElementsAre("sky", "_rt_default", "", "grey", "$unboundTexture", ""));
  EXPECT_THAT(loaded_.targetBindings, ElementsAre(Pair(1, "_rt_default")));
  const auto& constants = material_.constants;
  EXPECT_EQ(constants.at("g_Texture0Resolution"), (ShaderValue{6, 4, 6, 4}));
  EXPECT_EQ(constants.at("g_Texture1Texel"), (ShaderValue{1 / 64.f, 1 / 32.f, 64, 32}));
  EXPECT_EQ(constants.at("g_Texture3Resolution"), (ShaderValue{2, 8, 2, 8}));
  EXPECT_EQ(constants.at("g_Texture4Texel"), (ShaderValue{0.5, 0.5, 2, 2}));
  EXPECT_FALSE(constants.contains("g_Texture2Resolution") || constants.contains("g_Texture5Resolution"));
  EXPECT_EQ(constants.at("u_Turn"), ShaderValue(0.25f));
  EXPECT_EQ(constants.at("g_LightAmbientColor"), (ShaderValue{1, 2, 3}));
  EXPECT_TRUE(ctx_.scene->textures.contains("sky") && ctx_.scene->textures.contains("$unboundTexture"));

  EXPECT_EQ(material_.name, "sampler");
  EXPECT_EQ(material_.blendMode, BlendMode::Additive);
  EXPECT_EQ(material_.cull, CullMode::Back);
  EXPECT_TRUE(material_.depthTest && !material_.depthWrite);
  EXPECT_THAT(material_.defines, Contains("ADDITIVE"));
  EXPECT_THAT(material_.defines, Not(Contains("HDR")));
  EXPECT_THAT(log_.Take(), ElementsAre("1 render target '_rt_gone' is not registered, leaving the texture slot unbound",
                                       "1 ShaderValue: unknown not found in glsl"));

  // The default texture took a second compile, and still one program waits.
  ASSERT_EQ(g_pending_metal_translations.size(), 1u);
  EXPECT_EQ(g_pending_metal_translations[0].textureNames[3], "grey");
  EXPECT_EQ(material_.shader->programKey, g_pending_metal_translations[0].output->programKey);
  FlushPendingMetalTranslations(*ctx_.scene);
  ASSERT_TRUE(material_.shader->metalProgram);
  EXPECT_EQ(material_.shader->metalProgram->error, "");
  EXPECT_FALSE(material_.shader->metalProgram->reflection.empty());
}

TEST_F(LoadMaterialTest, AUserPropertySwapsTheTexture) {
  WriteShader("sampler", kSampler);
  WritePng("sky", "6x4");
  WritePng("sea", "3x5");
  WritePng("grey", "1x1");
  const char* pass = R"("shader": "sampler", "textures": ["sky"], "usertextures": [{"name": "picture"}])";
  GiveRuntime({{"picture", RuntimeScalarValue::String("materials/sea.tex")}});
  ASSERT_TRUE(Load(pass));
  EXPECT_EQ(material_.textures[0], "sea");
  EXPECT_EQ(material_.constants.at("g_Texture0Resolution"), (ShaderValue{3, 5, 3, 5}));
  EXPECT_THAT(ctx_.scene->runtime->properties->LoadOnlyProperties(), ElementsAre("picture"));

  GiveRuntime({{"picture", RuntimeScalarValue::Float(1)}});
  ASSERT_TRUE(Load(pass));
  EXPECT_EQ(material_.textures[0], "sky");
  EXPECT_FALSE(ctx_.scene->runtime->audio->SceneRequiresAudioResponse());

  ASSERT_TRUE(Load(std::string(pass) + R"(, "combos": {"AUDIOPROCESSING": 1})", {.firstTexture = "grey"}));
  EXPECT_EQ(material_.textures[0], "grey");
  EXPECT_TRUE(ctx_.scene->runtime->audio->SceneRequiresAudioResponse());
}

TEST_F(LoadMaterialTest, ABrokenStageIsDrawnDarkRedAndToldOnce) {
  WriteShader("broken", "void main() { gl_FragColor = ; }\n");
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(Load(R"("shader": "broken")"));
  const auto lines = log_.Take();
  const auto notice = HasSubstr("it is drawn with the fallback shader");
  EXPECT_EQ(std::ranges::count_if(lines, [&](const auto& line) { return ::testing::Matches(notice)(line); }), 1)
      << ::testing::PrintToString(lines);

  ASSERT_EQ(g_pending_metal_translations.size(), 2u);
  const auto& units = g_pending_metal_translations[0].units;
  EXPECT_NE(units[0].source, shader::kFallbackVertexSource);
  EXPECT_EQ(units[1].source, shader::kFallbackFragmentSource);
  FlushPendingMetalTranslations(*ctx_.scene);
  EXPECT_EQ(material_.shader->metalProgram->error, "");
}

TEST_F(LoadMaterialTest, FailsWithoutTouchingTheMaterial) {
  WriteShader("halved", "");
  material_.name = "before";
  for (const char* shader : {"halved", "absent"}) {
    EXPECT_FALSE(LoadMaterial(ctx_, Record(R"("shader": ")" + std::string(shader) + "\""), material_, loaded_));
    EXPECT_THAT(log_.Take(), Contains("1 shader '" + std::string(shader) + "' is missing its source files"));
  }
  EXPECT_FALSE(LoadMaterial(ctx_, {}, material_, loaded_));
  EXPECT_THAT(log_.Take(), IsEmpty());
  EXPECT_EQ(material_.name, "before");
  EXPECT_EQ(material_.shader, nullptr);
  EXPECT_TRUE(g_pending_metal_translations.empty());
}

TEST_F(LoadMaterialTest, FogIsCompiledInOrLeftToTheLayer) {
  ctx_.scene->fogHeightEnabled = true;
  const char* pass = R"("shader": "plain", "combos": {"FOG": 1})";
  ASSERT_TRUE(Load(pass));
  EXPECT_THAT(material_.defines, ElementsAre("FOG", "FOG_COMPUTED", "FOG_HEIGHT", "SCENE_ORTHO"));
  EXPECT_FALSE(loaded_.info.fogDeferred);
  ASSERT_TRUE(Load(pass, {.deferFog = true}));
  EXPECT_THAT(material_.defines, ElementsAre("FOG", "SCENE_ORTHO"));
  EXPECT_TRUE(loaded_.info.fogDeferred);
}

TEST_F(LoadMaterialTest, ParticlesPlayTheirSpriteSheet) {
  const auto real = [](float value) { return std::bit_cast<std::int32_t>(value); };
  std::string frames = testing::Stamp("TEXS0003") + testing::Words({2, 10, 8});
  for (const float x : {0.f, 10.f}) frames += testing::Words({0, real(0.1f), real(x), 0, real(10), 0, 0, real(8)});
  testing::TexFile sheet{.flags = 4, .pictures = {{{32, 8, std::string(32 * 8 * 4, '\xff')}}}, .frames = frames};
  assets_.Write("materials/sheet.tex", sheet.Bytes());
  for (const char* shader : {"genericparticle", "other"})
    WriteShader(shader,
                "uniform sampler2D g_Texture0;\n"
                "void main() { gl_FragColor = texSample2D(g_Texture0, vec2(0.5, 0.5)); }\n");

  ASSERT_TRUE(Load(R"("shader": "genericparticle", "textures": ["sheet"])", {.spriteSheet = true}));
  EXPECT_THAT(material_.defines, ElementsAre("SCENE_ORTHO", "SPRITESHEET", "SPRITESHEETBLENDNPOT", "THICKFORMAT"));
  EXPECT_EQ(material_.constants.at("g_RenderVar1"), (ShaderValue{10 / 32.f, 1, 2, 0.8f}));
  EXPECT_EQ(material_.constants.at("g_Texture0Resolution"), (ShaderValue{32, 8, 30, 8}));
  EXPECT_TRUE(material_.spriteAnimated);

  ASSERT_TRUE(Load(R"("shader": "other", "textures": ["sheet"])", {.spriteSheet = true}));
  EXPECT_THAT(material_.defines, ElementsAre("SCENE_ORTHO", "THICKFORMAT"));
  EXPECT_FALSE(material_.constants.contains("g_RenderVar1"));
}

TEST_F(LoadMaterialTest, OneVideoMayBeSampledByItsPlanes) {
  const auto output = std::make_shared<shader::TranslatorShaderOutput>();
  output->stages = {{.source = "text"}};
  output->reflection = "{}";
  const auto program = [&](std::vector<std::string> names) {
    g_pending_metal_translations.push_back({.shader = std::make_shared<SceneShader>(),
                                            .shaderName = "video",
                                            .sceneId = "scene",
                                            .units = {},
                                            .info = {},
                                            .textures = {},
                                            .textureNames = std::move(names),
                                            .output = output,
                                            .includes = {}});
    return g_pending_metal_translations.back().shader;
  };
  for (const char* clip : {"a", "b"}) ctx_.scene->textures[clip] = {.name = clip, .isClip = true, .clipPath = clip};
  const auto one = program({"", "_rt_default", "", "a"}), two = program({"a", "b"}), none = program({"sky"}),
             other = program({"sea"});
  FlushPendingMetalTranslations(*ctx_.scene);
  ASSERT_TRUE(one->metalProgram && one->metalProgram->variantInputs);
  EXPECT_EQ(one->metalProgram->variantInputs->planeSlot, 3u);
  EXPECT_FALSE(two->metalProgram->variantInputs || none->metalProgram->variantInputs);
  EXPECT_THAT(ctx_.scene->variantPrograms, ElementsAre(one->metalProgram));
  EXPECT_EQ(other->metalProgram, none->metalProgram) << "one program draws them both";

  // A scene that won't be drawn gets no programs.
  ctx_.scene->textures["a"].spriteAnimated = true;
  const auto refused = program({"a"});
  FlushPendingMetalTranslations(*ctx_.scene);
  EXPECT_FALSE(refused->metalProgram);
  EXPECT_TRUE(g_pending_metal_translations.empty());
}

}  // namespace
}  // namespace zadaradud
