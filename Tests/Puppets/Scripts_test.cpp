// Real scripts, at work on puppets and on models of their own.
#include <gmock/gmock.h>

#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/SceneNode.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Puppets/Boxes.h"
#include "Utils/TestFootprint.h"

namespace puppets {
namespace {

// Its script has `steps`, a list of functions, and the slider "step" says which of them is run. What they `say` becomes
// the name of the script's layer.
struct ScriptedStage : Stage {
  ScriptedStage() {
    project["general"]["properties"]["step"] = {{"type", "slider"}, {"value", 0}, {"min", 0}, {"max", 1000}};
    wallpaper.properties["step"] = RuntimeScalarValue::Float(0);
  }

  void AddScript(const std::string& source) {
    const std::string script = source + R"(
      const said = [];
      function say(...things) { said.push(...things); thisLayer.name = JSON.stringify(said); }
      export function applyUserProperties(changed) {
        try { steps[changed.step % steps.length](); } catch (error) { say(String(error)); }
      })";
    Add({{"id", 99}, {"name", "[]"}, {"visible", {{"value", true}, {"script", script}}}});
  }

  void Step(int number) {
    scene->runtime->properties->ApplyProjectPropertyOverride({{"step", RuntimeScalarValue::Float(float(number))}});
    Advance(0);
  }
  json Said() const {
    const LayerNames& names = *scene->runtime->names;
    return json::parse(names.LayerAuthoredName(names.LayerNameForId(99)));
  }

  const zadaradud::testing::PatientScripts patient;
};

json Face() {
  json model = R"({"bones": [{"name": "neck"}, {"name": "head", "parent": 0, "at": [10, 0]}],
    "attachments": [{"name": "hat", "bone": 1, "at": [0, 5]}],
    "morphs": [{"targets": [{"name": "Smile", "positions": [[0, 0, 0]]}]}],
    "animations": [{"name": "idle", "fps": 2, "frameCount": 2},
                   {"name": "nod", "mode": "single", "tracks": [[], [[10, 0], [10, -8]]]}]})"_json;
  model["meshes"] = {Rectangles({{0, 0, 1, 1, 0}})};
  return model;
}

TEST(PuppetScripts, PlayCreateAndEndAnimationLayersAndHearOfEachEndOnce) {
  ScriptedStage stage;
  stage.WriteModel("face", Face());
  stage.AddPuppet("face", R"({"animationlayers": [{"animation": 1, "name": "base"}]})"_json);
  stage.AddScript(R"(
    const face = () => thisScene.getLayer('face'), base = () => face().getAnimationLayer('base');
    const height = () => face().getLocalBoneOrigin('head').y;
    const steps = [
      () => {
        base().addEndedCallback(() => say('looped'));
        face().playSingleAnimation('nod', {rate: 0.5, blendin: false, blendout: false}).addEndedCallback(() => say('nodded'));
        say(face().getAnimationLayerCount(), base().fps, base().frameCount);
      },
      () => say(height(), base().getFrame()),
      () => { say(face().getAnimationLayerCount(), height()); base().pause(); },
      () => {
        say(base().isPlaying());
        const kept = face().createAnimationLayer({animation: 2, name: 'kept'}, {blendout: false, index: 0});
        kept.setFrame(0.75);
        kept.pause();
        say(face().getAnimationLayer(0).name);
      },
      () => say(height(), face().destroyAnimationLayer('kept'), face().destroyAnimationLayer('kept')),
    ];)");
  stage.Load();
  stage.Advance(0.25, 2);
  stage.Step(1);
  stage.Advance(0.25, 8);
  stage.Step(2);
  stage.Advance(0.25, 8);
  stage.Step(3);
  stage.Step(4);
  EXPECT_EQ(stage.Said(),
            R"([2, 2, 2, -2, 1, "looped", "looped", "nodded", 1, 0, false, "kept", -6, true, false])"_json);
}

TEST(PuppetScripts, HoldABoneAndABlendShapeForAFrame) {
  ScriptedStage stage;
  stage.WriteModel("face", Face());
  stage.AddPuppet("face", {{"scale", "2 2 2"}});
  stage.Add(R"({"name": "hat", "image": "models/util/solidlayer.json", "parent": 1, "attachment": "hat",
                "origin": "0 0 0"})"_json);
  stage.AddScript(R"(
    const face = () => thisScene.getLayer('face');
    const place = (matrix) => [Math.round(matrix.m[12]), Math.round(matrix.m[13])];
    const look = () => say(place(face().getBoneTransform('head')), place(thisScene.getLayer('hat').getTransformMatrix()),
                           face().getBlendShapeWeight('smile'));
    const steps = [
      look,
      () => { face().setLocalBoneAngles('neck', new Vec3(0, 0, Math.PI / 2)); face().setBlendShapeWeight('SMILE', 0.5); },
      look,
      look,
      () => { face().setBoneTransform('head', Mat4.fromTranslation(new Vec3(20, 30, 0))); look(); },
    ];)");
  stage.Load();
  stage.Step(1);
  stage.Puppet("face").invalidatePose();
  stage.Step(2);
  stage.Advance(0.1);
  stage.Step(3);
  stage.Step(4);
  EXPECT_EQ(stage.Said(), R"([[84, 48], [84, 58], 0,   [64, 68], [54, 68], 0.5,   [84, 48], [84, 58], 0,
                              [20, 30], [20, 35], 0])"_json);
}

// `box(x, y, z)` is a shape with these half extents.
std::string BoxScript() {
  const json mesh = BoxMesh({1, 1, 1});
  return "const corners = " + mesh["positions"].dump() + ".flat(), triangles = " + mesh["triangles"].dump() +
         R"(.flat();
    const vertices = (...half) => new Float32Array(corners.map((value, i) => value * half[i % 3]));
    const box = (...half) => ({vertexBuffer: vertices(...half), indexBuffer: new Uint16Array(triangles),
        vertexFormat: ['position'], material: 'materials/solid.json', isVertexBufferDynamic: true});
    let model, layer;
    function show(data, yaw) {
      const made = thisScene.createLayer({model: data});
      made.origin = new Vec3(64, 48, 0);
      made.angles = new Vec3(0, yaw, 0);
      return made;
    })";
}

TEST(ModelData, GivesThePictureOfTheSameModelsFromFiles) {
  for (const unsigned samples : {1, 4}) {
    Stage files;
    files.WriteMaterial("red", R"({"shader": "solid", "constantshadervalues": {"tint": "1 0 0"}})"_json);
    files.WriteModel("wide", {{"meshes", {BoxMesh({30, 12, 6}, "red")}}});
    files.WriteModel("tall", {{"meshes", {BoxMesh({24, 22, 4})}}});
    files.AddModel("wide", {{"angles", "0 0.5235988 0"}});
    files.AddModel("tall", {{"angles", "0 -0.5235988 0"}});
    const wallpapers::Picture expected = files.Play(samples)->picture(1);

    // The scene is drawn without depth and samples, until the script's second step.
    ScriptedStage stage;
    stage.AddScript(BoxScript() + R"(
      const steps = [() => {}, () => {
        show(thisScene.createModelData(box(30, 12, 6)), 30).color = new Vec3(1, 0, 0);
        show(thisScene.createModelData(box(24, 22, 4)), -30);
      }];)");
    const auto player = stage.Play(samples);
    ASSERT_EQ(Difference(player->picture(1), [](double, double) { return kBlack; }), "");
    player->preview(R"({"step": 1})");
    wallpapers::Picture shown;
    ASSERT_TRUE(player->waitFor([&](const auto& picture) { return (shown = picture).at(64, 48)[0] != 0; }));
    EXPECT_LE(largestDifference(shown, expected), 1) << samples;
  }
}

TEST(ModelData, IsUpdatedReplacedTintedAndDestroyed) {
  ScriptedStage stage;
  stage.AddScript(BoxScript() + R"(
    const nothing = {...box(1, 1, 1), vertexBuffer: new Float32Array(0), indexBuffer: null};
    const steps = [
      () => { layer = show(model = thisScene.createModelData({...box(10, 10, 1), isIndexBufferDynamic: true}), 0); },
      () => model.applyData({vertexBuffer: vertices(20, 5, 1)}),
      () => { layer.color = new Vec3(0, 1, 0); },
      () => model.applyData({indexBuffer: new Uint16Array([0, 0, 0, 0, 0, 0])}),
      () => model.replaceData({shapes: [null, nothing, {...box(4, 30, 1), indexBuffer: new Uint32Array(triangles)}]}),
      () => { thisScene.destroyModelData(model.__modelDataToken); layer.color = new Vec3(0, 0, 1); },
      () => thisScene.destroyLayer(layer),
    ];)");
  // Without its front, the box shows nothing: its back is turned away.
  const std::tuple<double, double, Colour> steps[] = {{10, 10, kWhite}, {20, 5, kWhite}, {20, 5, kGreen},
                                                      {9, 9, kBlack},   {4, 30, kGreen}, {4, 30, kBlue},
                                                      {9, 9, kBlack}};
  const auto player = stage.Play();
  int number = 0;
  for (const auto& [right, up, colour] : steps) {
    const Expected expected = [=](double x, double y) {
      return *Inside(x - 64, y - 48, {-right, -up, right, up}) ? colour : kBlack;
    };
    if (number > 0) player->preview(json{{"step", number}}.dump());
    ASSERT_TRUE(player->waitFor([&](const auto& picture) { return Difference(picture, expected).empty(); })) << number;
    ++number;
  }
}

TEST(ModelData, StaysOnABoneWhenItIsReplacedAndPuppetsAreRolledBackWithTheirLayer) {
  ScriptedStage stage;
  stage.WriteModel("face", Face());
  stage.AddPuppet("face", R"({"animationlayers": [{"animation": 2}]})"_json);
  stage.AddScript(BoxScript() + R"(
    const steps = [
      () => show(model = thisScene.createModelData(box(1, 1, 1)), 0).setParent('face', 'hat', true),
      () => model.replaceData(box(2, 2, 2)),
    ];)");
  SceneRuntimeContext& runtime = *stage.Load().runtime;
  stage.Step(1);
  stage.Advance(0.5);
  EXPECT_EQ(runtime.nodes->FindNode("__generated_model_1")->WorldTrans().Column(3), (Vector4d{74, 49, 0, 1}));

  const std::string face = stage.LayerName("face");
  const WPPuppetLayer puppet = stage.Puppet(face);
  const auto memo = runtime.registration->CaptureNodeRegistration(face);
  runtime.registration->RollbackNodeRegistration(face, runtime.nodes->FindNode(face), memo);
  EXPECT_TRUE(puppet && stage.Puppet(face) == puppet);
  runtime.registration->UnregisterNode(face);
  EXPECT_EQ(runtime.DescribeTimeAdvancingWork() & kPuppetsWork, 0u);
}

TEST(ModelData, LayersShareItsVerticesAndRoundsLeaveMemoryFlat) {
  ScriptedStage stage;
  stage.AddScript(BoxScript() + R"(
    const shape = box(1, 1, 1), green = new Vec3(0, 1, 0);
    function rounds() {
      for (let i = 0; i < 100; ++i) {
        const data = thisScene.createModelData(shape), made = thisScene.createLayer({model: data});
        data.applyData({vertexBuffer: shape.vertexBuffer});
        data.replaceData(shape);
        made.color = green;
        thisScene.destroyModelData(data.__modelDataToken);
        if (!thisScene.destroyLayer(made)) say('stays');
      }
    }
    const steps = [() => { show(model = thisScene.createModelData(shape), 0); show(model, 0); }].concat(
        Array(100).fill(rounds));)");
  const NodeRegistry& nodes = *stage.Load().runtime->nodes;
  ASSERT_TRUE(nodes.HasNodeNamed("__generated_model_2")) << stage.Said();
  EXPECT_EQ(nodes.FindNode("__generated_model_1")->mesh->submeshes,
            nodes.FindNode("__generated_model_2")->mesh->submeshes);

  std::size_t early = 0;
  for (int step = 1; step <= 100; ++step) {
    stage.Step(step);
    stage.Advance(0.01);
    if (step <= 20) early = std::max(early, zadaradud::testing::HeapBytes());
  }
  EXPECT_EQ(stage.Said(), json::array());
  EXPECT_LT(zadaradud::testing::HeapBytes(), early + 8000 * 16);  // less than the smallest block for each further round
  stage.Step(101);
  EXPECT_TRUE(nodes.HasNodeNamed("__generated_model_10003"));
}

TEST(ModelData, SaysWhyItRefuses) {
  const std::pair<const char*, const char*> cases[] = {
      {"create({vertexBuffer: new Float32Array(10)})", "Inconsistent vertex buffer size"},
      {"create({material: ''})", "Material missing"},
      {"create({material: 'materials/gone.json'})", "Invalid material"},
      {"create({material: 'materials/white.json'})", "Shader expecting more vertex data"},
      {"create({material: 'materials/boned.json'})", "Shader expecting more vertex data"},
      {"create({boundingBoxMins: new Vec3(NaN, 0, 0), boundingBoxMaxs: new Vec3(1)})", "Invalid model bounds"},
      {"model.replaceData({shapes: [{}, {}, {material: 'a'}]})", "Vertex format missing"},
      {"model.replaceData({shapes: [{}, {}, {vertexFormat: ['uv']}]})", "Material missing"},
      {"model.replaceData({shapes: [{}, {}, {vertexFormat: ['uv'], material: 'a'}]})", "Vertex buffer missing"},
      {"apply({boundingBoxMins: new Vec3(0), boundingBoxMaxs: new Vec3(Infinity)})", "Invalid model bounds"},
      {"apply({shapes: [null]})", "Cannot delete shape or buffers in IModelData.update"},
      {"apply({indexBuffer: null})", "Cannot delete shape or buffers in IModelData.update"},
      {"apply({shapes: [{vertexBuffer: vertices(7, 7, 7)}, {}, {}]})", "Cannot add shapes in IModelData.update"},
      {"apply({vertexFormat: ['uv']})", "Vertex format cannot be changed in IModelData.update"},
      {"apply({material: 'a'})", "Material cannot be changed in IModelData.update"},
      {"apply({shapes: [{}, {vertexBuffer: vertices(1, 1, 1)}]})", "Model data not created as dynamic"},
      {"apply({vertexBuffer: new Float32Array(4)})", "Inconsistent vertex buffer size"},
      {"apply({vertexBuffer: new Float32Array(27)})", "Vertex buffer size cannot increase"},
      {"apply({shapes: [{}, {indexBuffer: new Uint16Array(3)}]})", "Cannot add an index buffer in IModelData.update"},
      {"apply({indexBuffer: new Uint32Array(3)})", "Incorrect index buffer type"},
      {"apply({indexBuffer: new Uint16Array(37)})", "Index buffer size cannot increase"},
      {"create({}).applyData({indexBuffer: new Uint16Array(3)})", "Model data not created as dynamic"},
      {"{ const gone = create({}); thisScene.destroyModelData(gone.__modelDataToken); gone.applyData({}); }",
       "Invalid model data token"},
  };
  std::string script = BoxScript() + R"(
    const create = (changes) => thisScene.createModelData({...box(1, 1, 1), ...changes});
    const apply = (changes) => model.applyData(changes);
    const steps = [() => show(model = thisScene.createModelData({shapes: [{...box(1, 1, 1), isIndexBufferDynamic: true},
        {...box(1, 1, 1), indexBuffer: null, isVertexBufferDynamic: false}]}), 0))";
  for (const auto& [call, refusal] : cases) script += std::string(", () => ") + call;
  ScriptedStage stage;
  stage.WriteMaterial("boned", {{"shader", "solid"}, {"combos", {{"SKINNING", 1}}}});
  stage.AddScript(script + "];");
  stage.Load();
  for (int i = 0; i < std::ssize(cases); ++i) {
    stage.Step(i + 1);
    ASSERT_EQ(stage.Said()[i], std::string("SyntaxError: ") + cases[i].second) << cases[i].first;
  }
  const SceneMesh& mesh = *stage.scene->runtime->nodes->FindNode("__generated_model_1")->mesh;
  EXPECT_EQ(mesh.submeshes->front().vertexArrays.front().Data()[0], -1);  // nothing of a refused update was written
}

TEST(ModelData, HasTheBoundsOfItsFiniteVerticesAndCastsShadows) {
  ScriptedStage stage;
  stage.document["general"]["lightconfig"] = {{"spot", 1}, {"spotshadow", 1}};
  stage.Add({{"light", "lspot"}, {"castshadow", true}});
  stage.AddScript(BoxScript() + R"(
    const many = new Float32Array(3 * 2000);
    many.set([5, -1, 0], 3 * 511);
    many.set([-2, 8, 0], 3 * 1500);
    many.set([NaN, 99, 0, 99, 0, Infinity], 3 * 600);
    const size = () => say(layer.size.x, layer.size.y);
    const steps = [
      () => { layer = show(model = thisScene.createModelData({...box(1, 1, 1), vertexBuffer: many}), 0); size(); },
      () => { model.applyData({boundingBoxMins: new Vec3(0), boundingBoxMaxs: new Vec3(3, 4, 0)}); size(); },
      () => { model.replaceData(box(9, 9, 9)); size(); },
    ];)");
  Scene& scene = stage.Load();
  stage.Step(1);
  stage.Step(2);
  EXPECT_EQ(stage.Said(), (json{7, 9, 3, 4, 3, 4}));

  ASSERT_EQ(scene.shadows.casterPreparations.size(), 1u);
  RefreshSceneShadows(scene);
  const SceneNode& node = *scene.runtime->nodes->FindNode("__generated_model_1");
  ASSERT_THAT(node.shadowSlots, ::testing::ElementsAre(1));
  EXPECT_EQ(node.mesh->materials[1]->name, "shadowcaster");
  EXPECT_FALSE(scene.shadows.views.empty());
}

}  // namespace
}  // namespace puppets
