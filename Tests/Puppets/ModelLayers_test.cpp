#include <gmock/gmock.h>

#include <numbers>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/SceneNode.h"
#include "Tests/Puppets/Boxes.h"

namespace puppets {
namespace {

using ::testing::ElementsAre;
using ::testing::IsSupersetOf;

TEST(ModelLayers, HideEachOtherAsRaysSay) {
  const Vector3d wide{30, 12, 6}, tall{24, 22, 4};
  for (const bool perspective : {false, true})
    for (const unsigned samples : {1, 4}) {
      Stage stage;
      stage.WriteMaterial("red", R"({"shader": "solid", "constantshadervalues": {"tint": "1 0 0"}})"_json);
      stage.WriteModel("wide", {{"meshes", {BoxMesh(wide, "red")}}});
      stage.WriteModel("tall", {{"meshes", {BoxMesh(tall)}}});
      stage.AddModel("wide", {{"angles", "0 0.6 0"}});
      stage.AddModel("tall", {{"angles", "0 -0.5 0"}});
      const Vector3d centre{64, 48, 0}, eye{64, 48, 100};
      if (perspective) {
        stage.document["camera"].update({{"eye", "64 48 100"}, {"center", "64 48 0"}});
        stage.document["general"].update({{"orthogonalprojection", nullptr}, {"fov", 50}, {"nearz", 1}, {"farz", 500}});
      }
      const double focalLength = kHeight / 2 / std::tan(25 * std::numbers::pi / 180);
      const Expected expected = AwayFromEdges([&](double x, double y) {
        const Vector3d from = perspective ? eye : Vector3d{x, y, 100};
        const Vector3d towards = perspective ? Vector3d{x - 64, y - 48, -focalLength} : Vector3d{0, 0, -1};
        const double red = DistanceToBox(from, towards, centre, 0.6, wide);
        const double white = DistanceToBox(from, towards, centre, -0.5, tall);
        return red < white ? kRed : white < red ? kWhite : kBlack;
      });
      const wallpapers::Picture picture = stage.Play(samples)->picture(1);
      EXPECT_EQ(Difference(picture, expected), "") << "perspective " << perspective << ", samples " << samples;
      const bool softEdges = std::ranges::any_of(picture.rgba, [](int value) { return value > 20 && value < 235; });
      EXPECT_EQ(softEdges, samples == 4) << "perspective " << perspective;
    }
}

TEST(ModelLayers, MorphsMoveEachMeshByItsOwnDeltasBeforeTheBones) {
  for (const int flags : {0, 0x400}) {  // with normals between the places
    Stage stage;
    json left = Rectangles({{-40, -10, -20, 10, 0}}, "solid"), right = Rectangles({{10, -10, 20, 10, 0}}, "solid");
    left["flags"] = right["flags"] = flags;
    json model = R"({"bones": [{}],
      "morphs": [{"scale": 20, "targets": [{"positions": [[0, 0, 0], [8, 0, 0], [8, 0, 0], [0, 0, 0]],
                                            "normals": [[9, 9, 9], [9, 9, 9], [9, 9, 9], [9, 9, 9]]},
                                           {"positions": [[0, 0, 0], [0, 0, 0], [0, 6, 0], [0, 6, 0]]}]},
                 {"scale": 4, "targets": [{"positions": [[0, -4, 0], [0, -4, 0], [0, 0, 0], [0, 0, 0]]}]}],
      "animations": [{"tracks": [[[0, 0, 0, 0, 0, 0, 1, 2], [0, 0, 0, 0, 0, 0, 1, 2]]],
                      "morphs": [[[0.5, 0.5], [1, 1]], [[1, 1]]]}]})"_json;
    model["meshes"] = {left, right};
    stage.WriteModel("shapes", model);
    stage.AddModel("shapes");
    EXPECT_EQ(stage.Shows([](double x, double y) {
      return *Inside(x, y, {24, 28, 48, 80}) || *Inside(x, y, {74, 20, 84, 68}) ? kWhite : kBlack;
    }),
              "")
        << flags;
  }
}

// Drawn as a material of its own, the caster shows in white what it would put into a shadow map.
TEST(ModelLayers, TheShadowCasterBendsAndLeavesOutWhatIsSeeThrough) {
  Stage stage;
  stage.WritePicture("holed", "-size 8x100 xc:none xc:red -append");
  stage.WriteMaterial("caster", R"({"shader": "shadowcaster", "blending": "alphatocoverage",
                                    "textures": ["holed", "__morph/model/models/leaf.mdl/0"]})"_json);
  json model = R"({"bones": [{}], "animations": [{"tracks": [[[20], [20]]], "morphs": [[[1, 1]]]}],
    "morphs": [{"scale": 8, "targets": [{"positions": [[0, 0, 0], [8, 0, 0], [8, 0, 0], [0, 0, 0]]}]}]})"_json;
  model["meshes"] = {Rectangles({{0, -20, 10, 20, 0}}, "caster")};
  stage.WriteModel("leaf", model);
  stage.AddModel("leaf");
  EXPECT_EQ(stage.Shows([](double x, double y) { return *Inside(x, y, {84, 28, 102, 48}) ? kWhite : kBlack; }), "");
}

TEST(ModelLayers, LoseOnlyWhatCannotBeRead) {
  Stage stage;
  json beyond = BoxMesh({1, 1, 1});
  beyond["triangles"][3][1] = 8;
  stage.WriteModel("beyond", {{"meshes", {beyond}}});
  stage.WriteModel("hollow", R"({"meshes": [{"positions": []}]})"_json);
  stage.WriteModel("half",
                   {{"meshes", {BoxMesh({60, 40, 1}, "gone"), {{"positions", json::array()}}, BoxMesh({8, 4, 1})}}});
  for (const char* name : {"missing", "beyond", "hollow", "half"}) stage.AddModel(name);
  stage.AddModel("nameless", {{"model", {{"user", "which"}}}});

  zadaradud::testing::LogCapture log;
  EXPECT_EQ(stage.Shows([](double x, double y) { return *Inside(x, y, {56, 44, 72, 52}) ? kWhite : kBlack; }), "");
  EXPECT_THAT(log.Take(),
              IsSupersetOf({"1 model 'models/missing.mdl' cannot be read or has no vertices",
                            "1 model 'models/beyond.mdl' cannot be read or has no vertices",
                            "1 model 'models/hollow.mdl' cannot be read or has no vertices",
                            "1 model 'models/half.mdl': the material 'materials/gone.json' cannot be loaded",
                            "1 model object 5 names no model"}));
}

TEST(ModelLayers, LetTheSceneRestUnlessTheyHaveBones) {
  Stage stage;
  stage.WriteModel("still", {{"meshes", {BoxMesh({1, 1, 1})}}});
  stage.WriteModel("boned", {{"meshes", {Rectangles({{0, 0, 1, 1, 0}}, "solid")}}, {"bones", {json::object()}}});
  stage.AddModel("still");
  EXPECT_EQ(stage.Load().runtime->DescribeTimeAdvancingWork(), 0u);
  stage.AddModel("boned");
  EXPECT_EQ(stage.Load().runtime->DescribeTimeAdvancingWork(), kPuppetsWork);
}

TEST(ModelLayers, GetAShadowCasterForEachMaterialAndKeepItsPlace) {
  Stage stage;
  stage.document["general"]["lightconfig"] = {{"spot", 1}, {"spotshadow", 1}};
  stage.Add({{"light", "lspot"}, {"castshadow", true}});
  stage.WriteModel("pair", {{"meshes", {BoxMesh({1, 1, 1}, "gone"), BoxMesh({2, 2, 2})}}});
  stage.AddModel("pair");
  stage.AddModel("pair", {{"name", "shadowless"}, {"castshadow", false}});
  Scene& scene = stage.Load();
  const SceneNode& caster = *scene.runtime->nodes->FindNode(stage.LayerName("pair"));
  const SceneNode& other = *scene.runtime->nodes->FindNode(stage.LayerName("shadowless"));
  EXPECT_THAT(caster.shadowSlots, ElementsAre(kNoShadowCasterSlot, 2));
  EXPECT_THAT(other.shadowSlots, ElementsAre());

  ASSERT_EQ(scene.shadows.casterPreparations.size(), 2u);
  for (const ShadowCasterPreparation& preparation : scene.shadows.casterPreparations) preparation.prepare();
  for (const SceneNode* node : {&caster, &other}) {
    EXPECT_THAT(node->shadowSlots, ElementsAre(kNoShadowCasterSlot, 2));
    ASSERT_EQ(node->mesh->materials.size(), 3u);
    EXPECT_EQ(node->mesh->materials[2]->name, "shadowcaster");
    EXPECT_TRUE(node->mesh->materials[2]->shader->metalProgram);
  }
  EXPECT_THAT(scene.shaderFailures, ElementsAre());
}

TEST(ShadowCasterMaterial, TakesCutOutMorphsAndShaderFromItsSource) {
  Stage stage;
  stage.Write("shaders/leaf.frag", "[PASS] shadow no comment\n// [PASS] shadow  \r\nx // a [PASS] shadow \tleafy \r\n");
  stage.WriteMaterial("leaf", R"({"shader": "leaf", "blending": "alphatocoverage", "cullmode": "nocull",
    "combos": {"MORPHING": 1, "ALPHATOCOVERAGE": 1}, "textures": ["A", "B", "C", null, null, "M"]})"_json);
  const fs::VFS& vfs = stage.wallpaper.vfs;
  wpscene::WPMaterial source = ReadModelMaterial(vfs, "materials/leaf.json").value();
  EXPECT_EQ(source.cullmode + " " + source.depthtest + " " + source.depthwrite, "nocull enabled enabled");

  wpscene::WPMaterial caster = ShadowCasterMaterial(vfs, source).value();
  EXPECT_EQ(caster.shader + " " + caster.blending, "leafy alphatocoverage");
  EXPECT_THAT(caster.textures, ElementsAre("A", "M"));
  EXPECT_THAT(caster.combos, ElementsAre(std::pair("MORPHING", 1)));

  source.shader = "solid";
  source.blending = "translucent";
  caster = ShadowCasterMaterial(vfs, source).value();
  EXPECT_EQ(caster.shader + " " + caster.blending, "shadowcaster normal");
  EXPECT_THAT(caster.textures, ElementsAre("", "M"));
}

}  // namespace
}  // namespace puppets
