#include "Scene/Parse/Models/WPMdlParser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <bit>

#include "Scene/Parse/Models/TestModelText.h"
#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using testing::Describe;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using testing::Stamp;
using testing::Words;

// Numbers one after the other, each as wide as its type.
template <typename... Ts>
std::string Bytes(Ts... values) {
  std::string bytes;
  (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  return bytes;
}

class ModelTest : public ::testing::Test {
 protected:
  json WriteTube(const char* option = "") {
    return json::parse(testing::OutputOf("python3 '" ZORVANE_TESTS "/Fixtures/write_mdl.py' " + File() + " " + option));
  }
  std::string File() const { return assets_.folder() / "tube.mdl"; }
  bool Parse() { return WPMdlParser::Parse("tube.mdl", assets_.vfs(), model_); }
  bool Parse(const std::string& file) {
    assets_.Write("tube.mdl", file);
    return Parse();
  }

  testing::LogCapture log_;
  testing::TestAssets assets_;
  WPMdl model_;
};

TEST_F(ModelTest, ReadsAllThatAFileHolds) {
  for (const char* option : {"", "unnamed"}) {
    const json written = WriteTube(option);
    ASSERT_TRUE(Parse());
    EXPECT_EQ(json::diff(Describe(model_), written).dump(), "[]") << option;
    EXPECT_TRUE(model_.puppet->skinningAlpha);
    EXPECT_THAT(log_.Take(), ElementsAre("0 model tube.mdl: MDL version 23, MDLS 4, MDLA 6, 3 bones, 2 animations"));
  }
}

TEST_F(ModelTest, CutFilesAreRefusedOrLackWhatMayBeMissing) {
  const json written = WriteTube();
  json puppet = written["puppet"];
  for (json& bone : puppet["bones"]) bone.erase("extra");
  const std::string whole = testing::ReadFile(File());
  const std::size_t skeleton = whole.find("MDLS"), attachments = whole.find("MDAT"), animations = whole.find("MDLA");

  for (std::size_t size = whole.size(); size-- > 0;) {
    std::filesystem::resize_file(File(), size);
    const bool loaded = Parse();
    // A block is missing while its letters aren't complete.
    const bool bare = size >= skeleton && size < skeleton + 4;
    const bool unattached = size >= attachments && size < attachments + 4;
    ASSERT_EQ(loaded, bare || unattached || size >= animations) << size;
    if (!loaded) {
      ASSERT_TRUE(model_.meshes.empty() && !model_.puppet && model_.mdlsVersion == 1) << size;
      continue;
    }
    json read = Describe(model_);
    ASSERT_EQ(read["meshes"], written["meshes"]) << size;
    ASSERT_TRUE(read["morphs"].empty() || read["morphs"] == written["morphs"]) << size;
    ASSERT_EQ(read.contains("puppet"), !bare) << size;
    if (bare) continue;
    for (json& bone : read["puppet"]["bones"]) bone.erase("extra");
    if (unattached) read["puppet"]["attachments"] = puppet["attachments"];
    ASSERT_EQ(read["puppet"], puppet) << size;
    ASSERT_TRUE(read["animations"].empty() || read["animations"] == written["animations"]) << size;
  }
}

// Damage may be taken for other content, but must do no harm. What is cut short is found above.
TEST_F(ModelTest, DamagedBytesDoNoHarm) {
  WriteTube();
  const std::string whole = testing::ReadFile(File());
  for (const char damage : {'\xff', '\x7f', '\0'})
    for (std::size_t at = 9; at < whole.size(); at += damage == 0 ? 7 : 3) {
      std::string damaged = whole;
      damaged[at] = damage;
      if (!Parse(damaged)) continue;
      SceneMesh mesh(MeshUpdate::Static);
      WPMdlParser::GenPuppetMesh(mesh, model_, true);
    }
}

// One mesh of the oldest version: positions and texture coordinates.
std::string PlainMesh(std::uint32_t vertices, std::string indices) {
  return Stamp("MDLV0013") + Words({9, 0, 1}) + std::string("m\0", 2) +
         Words({0, static_cast<std::int32_t>(vertices * 20)}) + std::string(vertices * 20, 0) +
         Words({static_cast<std::int32_t>(indices.size())}) + indices;
}

TEST_F(ModelTest, IndicesGetWiderWithTheMeshAndStayInside) {
  using Short = std::uint16_t;
  ASSERT_TRUE(Parse(PlainMesh(65535, Bytes(Short{0}, Short{1}, Short{65534}))));
  EXPECT_EQ(model_.headerFormat, 0);
  EXPECT_EQ(model_.meshes[0].vertexFormat, 9u);
  EXPECT_EQ(model_.meshes[0].triangles[0][2], 65534u);
  ASSERT_TRUE(Parse(PlainMesh(65536, Words({0, 1, 65535}))));
  EXPECT_EQ(model_.meshes[0].triangles[0][2], 65535u);
  log_.Take();
  EXPECT_FALSE(Parse(PlainMesh(3, Bytes(Short{0}, Short{1}, Short{3}))));
  EXPECT_THAT(log_.Take(), ElementsAre("1 model tube.mdl: an index names vertex 3 of 3"));
  EXPECT_TRUE(Parse(PlainMesh(0, std::string(12, 1))));
  EXPECT_THAT(model_.meshes[0].triangles, IsEmpty());
}

std::string Bone(std::string_view name, std::int32_t parent, float place = 0) {
  Matrix4f matrix = Matrix4f::Identity();
  matrix(0, 3) = place;
  return std::string(name) + '\0' + Words({0, parent, 64}) + Bytes(matrix) + '\0';
}

TEST_F(ModelTest, ASkeletonKeepsItsBonesWhenTheRestIsDamaged) {
  const std::string mesh = PlainMesh(0, "");
  const auto skeleton = [&](const std::string& bones, const std::string& tail) {
    return mesh + Stamp("MDLS0003") + Words({0}) + Bytes(std::uint16_t{2}, std::uint16_t{0}) + bones + tail;
  };
  const std::string bones = Bone("a", 0) + Bone("b", 0);
  const std::string attachments = Stamp("MDAT0001");
  const auto withAttachments = [&](std::string file) {
    return file + attachments + Words({static_cast<std::int32_t>(file.size()) + 15}) + Bytes(std::uint16_t{0});
  };

  // Without an end of its own the block ends where the next one begins, or where its damage does.
  for (const std::string& tail : {std::string(), std::string("\0\0\0\xff\xff\xff\xff", 7)}) {
    ASSERT_TRUE(Parse(withAttachments(skeleton(bones, tail)))) << tail.size();
    EXPECT_EQ(model_.puppet->bones[0].parent, -1);
    EXPECT_EQ(model_.puppet->bones[1].parent, 0);
    EXPECT_THAT(model_.puppet->ikTargets, IsEmpty());
  }
  log_.Take();
  EXPECT_FALSE(Parse(skeleton(Bone("a", -1) + Bone("b", 0, NAN), "")));
  EXPECT_THAT(log_.Take(), ElementsAre("1 model tube.mdl: bone 1 has a bind matrix that is not finite"));
}

TEST_F(ModelTest, OtherFilesAreRefusedByName) {
  const std::string plain = PlainMesh(0, "");
  const auto with = [&](std::size_t at, const std::string& bytes) {
    return std::string(plain).replace(at, bytes.size(), bytes);
  };
  for (const auto& [file, reason] : std::vector<std::pair<std::string, const char*>>{
           {"", " is not an MDL file (bad MDLV stamp)"},
           {with(4, "00x3"), " is not an MDL file (bad MDLV stamp)"},
           {with(4, "0024"), " has the unsupported MDL version 24"},
           {plain.substr(0, 20), " is not complete: the header is cut short"},
           {with(17, Words({0})), " declares 0 meshes, which its 35 bytes cannot hold"},
           {with(17, Words({2})), " declares 2 meshes, which its 35 bytes cannot hold"},
           {with(27, Words({19})), ": vertex data of 19 bytes is not a whole number of 20-byte vertices"},
           {with(27, Words({20000})), " is not complete: 20000 bytes of vertices declared, 4 left"}}) {
    EXPECT_FALSE(Parse(file));
    EXPECT_THAT(log_.Take(), ElementsAre(std::string("1 model tube.mdl") + reason));
  }
}

}  // namespace
}  // namespace zadaradud
