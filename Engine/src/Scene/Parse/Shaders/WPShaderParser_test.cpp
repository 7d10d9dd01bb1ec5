#include "Scene/Parse/Shaders/WPShaderParser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;
using ::testing::UnorderedElementsAre;

const std::string kVertex =
    "uniform mat4 g_ModelViewProjectionMatrix;\nattribute vec3 a_Position;\n"
    "void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); }\n";

// A fragment stage that paints what its include file says.
std::string Painting(const std::string& include) {
  return "#include \"" + include + "\"\nvoid main() { gl_FragColor = vec4(colour, 1.0); }\n";
}

class WPShaderParserTest : public ::testing::Test {
 protected:
  void SetUp() override {
    folder_.Write("assets/shaders/red.h", "const vec3 colour = vec3(1.0, 0.0, 0.0);\n");
    folder_.Write("assets/shaders/green.h", "const vec3 colour = vec3(0.0, 1.0, 0.0);\n");
    vfs_.Mount("/assets", fs::CreatePhysicalFs(folder_.path().string() + "/assets", true));
    vfs_.Mount("/cache", fs::CreatePhysicalFs(folder_.path().string() + "/cache", true), "cache");
    WPShaderParser::BeginShaderSession();
  }
  void TearDown() override { WPShaderParser::EndShaderSession(); }

  bool Compile(const std::string& fragment) {
    units_ = {{ShaderType::Vertex, kVertex, {}}, {ShaderType::Fragment, fragment, {}}};
    info_ = {};
    includes_.clear();
    output_ = WPShaderParser::CompileToMslTranslator("scene", "test", units_, vfs_, info_, textures_, std::nullopt,
                                                     &includes_);
    if (output_) stages_ = output_->stages;
    return output_ != nullptr;
  }

  // How many programs were restored and compiled since the last call.
  std::pair<int, int> RestoredAndCompiled() {
    const auto metrics = WPShaderParser::GetStartupMetrics();
    WPShaderParser::ResetStartupMetrics();
    return {static_cast<int>(metrics.restored), static_cast<int>(metrics.compiled)};
  }

  std::vector<std::filesystem::path> CacheFiles() const {
    std::vector<std::filesystem::path> files;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder_.path() / "cache"))
      if (file.is_regular_file()) files.push_back(file.path());
    return files;
  }

  testing::TemporaryFolder folder_;
  testing::LogCapture log_;
  fs::VFS vfs_;
  std::vector<WPShaderUnit> units_;
  std::vector<WPShaderTexInfo> textures_;
  std::vector<shader::TranslatorShaderMetalStage> stages_;
  WPShaderInfo info_;
  std::shared_ptr<const shader::TranslatorShaderOutput> output_;
  shader::ShaderIncludeTexts includes_;
};

TEST_F(WPShaderParserTest, DiskAloneRestoresEverything) {
  textures_ = {{.present = true, .enabled = true}};
  const std::string sampling =
      "uniform sampler2D g_Texture0; // {\"material\":\"picture\",\"default\":\"util/white\"}\n"
      "uniform float u_Turn; // {\"material\":\"turn\",\"default\":0.5}\nvarying vec2 v_TexCoord;\n"
      "void main() { gl_FragColor = texSample2D(g_Texture0, vec2(u_Turn, 0.5)); }\n";
  ASSERT_TRUE(Compile(sampling)) << log_.Take().back();
  const auto compiled = stages_;
  const auto info = info_;
  const auto active = units_[1].info.active;
  EXPECT_EQ(RestoredAndCompiled(), std::pair(0, 1));
  EXPECT_THAT(active, ElementsAre(0));
  EXPECT_EQ(info.aliases.at("turn"), "u_Turn");

  // A new thread remembers nothing, like a new process.
  std::thread([&] {
    ASSERT_TRUE(Compile(sampling));
    EXPECT_EQ(RestoredAndCompiled(), std::pair(1, 0));
    ASSERT_EQ(stages_.size(), 2u);
    for (int i : {0, 1}) {
      EXPECT_EQ(stages_[i].source, compiled[i].source);
      EXPECT_EQ(stages_[i].spirv, compiled[i].spirv);
      EXPECT_EQ(stages_[i].entryPoint, compiled[i].entryPoint);
      EXPECT_EQ(stages_[i].bindings.size(), compiled[i].bindings.size());
    }
    EXPECT_EQ(info_.defaultUniforms, info.defaultUniforms);
    EXPECT_EQ(info_.defaultTextures, info.defaultTextures);
    EXPECT_EQ(info_.aliases, info.aliases);
    EXPECT_EQ(units_[1].info.active, active);
  }).join();
}

TEST_F(WPShaderParserTest, OneChangedByteRecompilesWhatIncludesIt) {
  const auto all = [&] { return Compile(Painting("red.h")) && Compile(Painting("green.h")); };
  ASSERT_TRUE(all()) << log_.Take().back();
  EXPECT_EQ(RestoredAndCompiled(), std::pair(0, 2));
  const auto known = output_;
  ASSERT_TRUE(all());
  EXPECT_EQ(RestoredAndCompiled(), std::pair(2, 0));
  EXPECT_EQ(output_, known) << "layers that look alike share a program";

  const std::string before = stages_[1].source;
  folder_.Write("assets/shaders/green.h", "const vec3 colour = vec3(0.0, 0.5, 0.0);\n");
  WPShaderParser::BeginShaderSession();
  ASSERT_TRUE(all());
  EXPECT_EQ(RestoredAndCompiled(), std::pair(1, 1));
  EXPECT_NE(stages_[1].source, before);
  EXPECT_THAT(includes_, ElementsAre(Pair("green.h", "const vec3 colour = vec3(0.0, 0.5, 0.0);\n")));

  WPShaderParser::ClearProgramCache();
  ASSERT_TRUE(all());
  EXPECT_EQ(RestoredAndCompiled(), std::pair(2, 0));
  EXPECT_EQ(CacheFiles().size(), 2u);
}

TEST_F(WPShaderParserTest, MemoryKeepsTheLast128Programs) {
  const auto numbered = [](int i) { return "void main() { gl_FragColor = CAST4(" + std::to_string(i) + ".0); }\n"; };
  for (int i = 0; i < 129; ++i) ASSERT_TRUE(Compile(numbered(i))) << log_.Take().back();
  std::filesystem::remove_all(folder_.path() / "cache");
  RestoredAndCompiled();
  EXPECT_TRUE(Compile(numbered(1)));
  EXPECT_EQ(RestoredAndCompiled(), std::pair(1, 0));
  EXPECT_TRUE(Compile(numbered(0)));
  EXPECT_EQ(RestoredAndCompiled(), std::pair(0, 1));
}

TEST_F(WPShaderParserTest, FailuresAreLoggedAndChangeNothing) {
  EXPECT_FALSE(Compile(Painting("missing.h")));
  EXPECT_FALSE(Compile("void main() { gl_FragColor = vec4(\xFF); }"));
  EXPECT_TRUE(includes_.empty());
  EXPECT_TRUE(stages_.empty());
  const auto lines = log_.Take();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_THAT(lines[0], ::testing::StartsWith("1 shader 'test' failed to compile: "));
  EXPECT_THAT(lines[0], ::testing::HasSubstr("missing.h"));
  EXPECT_THAT(lines[1], ::testing::HasSubstr("UTF-8"));
  EXPECT_TRUE(CacheFiles().empty());
}

TEST_F(WPShaderParserTest, VariantSamplesPlanesWithTheIncludesOfTheFirstCompile) {
  const std::string tinted =
      "#include \"red.h\"\nuniform sampler2D g_Texture0;\n"
      "void main() { gl_FragColor = vec4(colour, 1.0) * texSample2D(g_Texture0, vec2(0.5, 0.5)); }\n";
  textures_ = {{.present = true, .enabled = true}};
  ASSERT_TRUE(Compile(tinted)) << log_.Take().back();
  std::filesystem::remove_all(folder_.path() / "assets");

  SceneMetalVariantInputs inputs{"scene", "test", units_, info_, textures_, includes_, 0};
  std::vector<shader::TranslatorShaderMetalStage> planes;
  std::string reflection, error;
  ASSERT_TRUE(WPShaderParser::CompileMslVariant(inputs, folder_.path() / "cache", planes, &reflection, &error))
      << error;
  const auto textures = [](const shader::TranslatorShaderMetalStage& stage) {
    return std::ranges::count(stage.bindings, 1u, &shader::TranslatorShaderMetalBinding::slotKind);
  };
  EXPECT_EQ(textures(stages_[1]), 1);
  EXPECT_EQ(textures(planes[1]), 2);
  EXPECT_EQ(CacheFiles().size(), 2u);

  // A program that cannot do that still plays, so nobody needs to hear of it.
  inputs.units[1].source =
      "uniform sampler2D g_Texture0;\nvoid main() { gl_FragColor = texSample2DLod(g_Texture0, vec2(0.5, 0.5), 0.0); "
      "}\n";
  log_.Take();
  EXPECT_FALSE(WPShaderParser::CompileMslVariant(inputs, "", planes, nullptr, &error));
  EXPECT_THAT(error, ::testing::HasSubstr("a mip-level sample is not available"));
  EXPECT_THAT(log_.Take(), ::testing::IsEmpty());

  inputs.planeSlot = 1;
  EXPECT_FALSE(WPShaderParser::CompileMslVariant(inputs, "", planes, nullptr, &error));
  EXPECT_EQ(error, "the shader cannot sample the video as planes");
}

}  // namespace
}  // namespace zadaradud
