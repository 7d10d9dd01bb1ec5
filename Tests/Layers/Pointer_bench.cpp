#include "Runtime/Events/CursorEvents.h"

#include <chrono>
#include <eigen3/Eigen/Dense>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "SideBySide/Allocations.h"
#include "SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

constexpr int kLayers = 1000, kFrames = 100;

struct Listener : testing::StandInProgram {
  std::uint8_t CursorHandlerMask() const override { return kScriptCursorMove; }
  void DispatchCursorEnter(const ScriptHostContext&) override {}
  void DispatchCursorLeave(const ScriptHostContext&) override {}
  void DispatchCursorMove(const ScriptHostContext&) override { ++moves; }

  static inline int moves = 0;
};

struct Listeners : testing::StandInScriptEngine {
  std::unique_ptr<IScriptProgram> CreatePropertyScriptProgram(SceneRuntimeContext*, const PropertyScriptRequest&,
                                                              const ScriptHostContext&) override {
    return std::make_unique<Listener>();
  }
};

// As the parser leaves an image layer that has a script.
const SceneNode& AddListeningLayer(Scene& scene, const std::string& name, int i) {
  SceneRuntimeContext& runtime = *scene.runtime;
  const auto node = std::make_shared<SceneNode>(name, Vector3f{float(i % 40) * 48, float(i / 40) * 43, 0},
                                                Vector3f{1, 1, 1}, Vector3f{0, 0, float(i)});
  node->reflectionClass = ReflectionClass::Image;
  scene.sceneGraph->AppendChild(node);
  runtime.nodes->RegisterNode(name, node.get());
  runtime.layers->RegisterNodeSize(name, {60, 40});
  runtime.cursor->SetNodeCursorTarget(name, true, true, false);
  runtime.flags->RegisterImageLayerFlags(name, node.get(), {}, {});
  auto value = std::make_unique<ScriptedDynamicValue>(runtime, "", ScriptedDynamicValue::Site{.layer = name},
                                                      ScriptedDynamicValue::Properties{}, DynamicValue(true));
  runtime.scripts->RegisterScriptedValue(value.get());
  value->Start();
  runtime.values->Own(std::move(value));
  return *node;
}

// Seconds for one frame, while the cursor crosses the canvas.
template <class Frame>
double PerFrame(Frame frame) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < kFrames; ++i) frame(Vector3f{float(i) * 19, float(i) * 10, 0});
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / kFrames;
}

// One frame of the cursor for 1,000 layers that listen, beside a loop that does no more than test their boxes.
SIDE_BY_SIDE("pointer") {
  Scene scene;
  scene.mainCamera = (scene.cameras["global"] = std::make_shared<SceneCamera>()).get();
  scene.shaderValueUpdater = std::make_unique<WPShaderValueUpdater>(scene, std::chrono::system_clock::now);
  scene.runtime = std::make_unique<SceneRuntimeContext>(
      SceneRuntimeBootstrap{.width = 1920, .height = 1080, .scriptEngine = std::make_unique<Listeners>()});
  SceneRuntimeContext& runtime = *scene.runtime;
  runtime.AttachScene(&scene);

  struct Box {
    Eigen::Matrix4d world;
    Eigen::Vector2d half;
  };
  std::vector<std::string> names;
  std::unordered_map<std::string, Box> boxes;
  for (int i = 0; i < kLayers; ++i) {
    const SceneNode& node = AddListeningLayer(scene, names.emplace_back("layer " + std::to_string(i)), i);
    boxes[names.back()] = {Eigen::Matrix4d(node.WorldTrans().data), {30, 20}};
  }
  runtime.Tick(0);
  runtime.input->SetCursorEnter(true);

  int hits = 0;
  const auto ours = [&](const Vector3f& cursor) {
    runtime.input->SetCursorWorldPosition(cursor);
    side_by_side::expectNoAllocations([&] { runtime.cursor->DispatchCursorFrameEvents(true); });
  };
  const auto theirs = [&](const Vector3f& cursor) {
    for (const std::string& name : names) {
      const Box& box = boxes.find(name)->second;
      const Eigen::Vector4d local = box.world.inverse() * Eigen::Vector4d(cursor.x(), cursor.y(), 0, 1);
      hits += (local.head<2>().cwiseAbs().array() <= box.half.array()).all();
    }
  };
  side_by_side::compare([&] { return PerFrame(ours); }, [&] { return PerFrame(theirs); });
  if (hits == 0 || hits != Listener::moves) throw std::runtime_error("the two find other layers under the cursor");
}

}  // namespace
}  // namespace zadaradud
