// What the engine adds to scripts, beside the same scripts on the bare interpreter.
#include <malloc.h>

#include <memory>
#include <stdexcept>

#include "Runtime/Bindings/NodeBindings.h"
#include "Scripting/Engine/RewriteModule.h"
#include "Scripting/Engine/ScriptLibrary.h"
#include "Scripting/Engine/ScriptValue.h"
#include "Scripting/Engine/TestPatience.h"
#include "Scripting/Engine/TestScene.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

using testing::PatientScripts;
using testing::ScriptedScene;

constexpr int kFrames = 100;

constexpr char kSways[] = "export function update(v) { v.x = 100 + 10 * Math.sin(v.y); v.y += 0.01; return v; }";

constexpr char kMovesAll[] = R"(
  const layers = Array.from({length: 1000}, (unused, i) => thisScene.getLayer(i));
  let time = 0;
  export function update() {
    ++time;
    for (let i = 0; i < layers.length; ++i) layers[i].origin = new Vec3(i, time, 0);
  })";

// An interpreter with the vector classes.
class Bare {
 public:
  Bare() { Run(std::string(kVectorBootstrap)); }

  ScriptValue Run(const std::string& text) { return Checked(JS_Eval(js, text.c_str(), text.size(), "bench", 0)); }
  ScriptValue Call(const ScriptValue& function, std::vector<JSValue> arguments = {}) {
    return Checked(JS_Call(js, function.get(), JS_UNDEFINED, static_cast<int>(arguments.size()), arguments.data()));
  }
  ScriptValue Checked(JSValue value) {
    if (JS_IsException(value)) throw std::runtime_error(ToText(js, JS_GetException(js), 200).value_or(""));
    return {js, value};
  }

  const std::unique_ptr<JSRuntime, void (*)(JSRuntime*)> runtime{JS_NewRuntime(), JS_FreeRuntime};
  const std::unique_ptr<JSContext, void (*)(JSContext*)> context{JS_NewContext(runtime.get()), JS_FreeContext};
  JSContext* const js = context.get();
};

void AddSwayingLayers(ScriptedScene& scene, int count) {
  for (int i = 0; i < count; ++i) {
    const std::string name = "layer " + std::to_string(i);
    SceneNode& node = scene.AddLayer(name);
    auto origin =
        std::make_unique<ScriptedDynamicValue>(*scene.scene.runtime, kSways, ScriptedDynamicValue::Site{.layer = name},
                                               ScriptedDynamicValue::Properties(), DynamicValue(Vector3f{}));
    scene->scripts->RegisterScriptedValue(origin.get());
    origin->Start();
    scene->nodeBindings->RegisterNodeTranslate(name, &node, std::move(origin), {});
  }
}

void ExpectNoErrors(ScriptedScene& scene) {
  for (const std::string& error : scene.TakeErrors()) throw std::runtime_error(error);
}

// A tick with 500 scripts of origins, beside a loop that makes a vector, calls the same "update" and reads the answer.
SIDE_BY_SIDE("scripts") {
  constexpr int kScripts = 500;
  ScriptedScene scene(PatientScripts::Limits());
  AddSwayingLayers(scene, kScripts);

  Bare bare;
  JSContext* const js = bare.js;
  const ScriptValue vec3 = bare.Run("Vec3");
  const ScriptValue factory = bare.Run("(function() {" + RewriteModule(kSways) + " return update; })");
  const JSAtom names[] = {JS_NewAtom(js, "x"), JS_NewAtom(js, "y"), JS_NewAtom(js, "z")};
  std::vector<std::pair<ScriptValue, Vector3d>> scripts;
  for (int i = 0; i < kScripts; ++i) scripts.emplace_back(bare.Call(factory), Vector3d());

  side_by_side::compare([&] { scene.Tick(kFrames); },
                        [&] {
                          for (int frame = 0; frame < kFrames; ++frame) {
                            for (auto& [update, origin] : scripts) {
                              JSValue numbers[3];
                              for (int i = 0; i < 3; ++i) numbers[i] = JS_NewFloat64(js, origin[i]);
                              JSValue vector = JS_CallConstructor(js, vec3.get(), 3, numbers);
                              const ScriptValue answer(js, JS_Call(js, update.get(), JS_UNDEFINED, 1, &vector));
                              for (int i = 0; i < 3; ++i)
                                JS_ToFloat64(js, &origin[i], JS_GetProperty(js, answer.get(), names[i]));
                              JS_FreeValue(js, vector);
                            }
                          }
                        });
  for (const JSAtom name : names) JS_FreeAtom(js, name);
  ExpectNoErrors(scene);
}

// One script that moves 1,000 layers, beside the same script and library over natives that do nothing.
SIDE_BY_SIDE("scripts-layers") {
  ScriptedScene scene(PatientScripts::Limits());
  for (int i = 0; i < 1000; ++i) scene.AddLayer("layer " + std::to_string(i));
  scene.AddValue(kMovesAll);

  Bare bare;
  const auto nothing = [](JSContext*, JSValueConst, int, JSValueConst*) { return JS_UNDEFINED; };
  const ScriptValue natives = bare.Run("({layerCount: () => 1000, layerNameAt: String, origin: () => [0, 0, 0]})");
  JS_SetPropertyStr(bare.js, natives.get(), "setOrigin", JS_NewCFunction(bare.js, nothing, "setOrigin", 0));
  bare.Call(bare.Run(std::string(kScriptLibrary)), {natives.get()});
  const ScriptValue update =
      bare.Run("(function(thisScene) {" + RewriteModule(kMovesAll) + " return update; })(scene)");

  side_by_side::compare([&] { scene.Tick(kFrames); },
                        [&] {
                          for (int frame = 0; frame < kFrames; ++frame) bare.Call(update);
                        });
  ExpectNoErrors(scene);
}

// 100,000 frames of scripts that leave garbage, in rounds that must take alike. Fails when the memory grows.
SIDE_BY_SIDE("scripts-memory") {
  ScriptedScene scene(PatientScripts::Limits());
  AddSwayingLayers(scene, 10);
  scene.AddValue(R"(export function update(frame) {
    const circle = {frame};
    circle.self = circle;
    clearTimeout(setTimeout(() => circle, 1e9));
    setTimeout(() => localStorage.set('frame', frame));
    Promise.resolve(thisScene.getLayer(0).getTransformMatrix()).then((matrix) => matrix.right());
    return frame + 1;
  })");
  const auto mostBytesOver = [&](int frames) {
    std::size_t most = 0;
    for (int frame = 0; frame < frames; frame += kFrames) {
      scene.Tick(kFrames);
      most = std::max(most, mallinfo2().uordblks);
    }
    return most;
  };
  const std::size_t early = mostBytesOver(10'000);
  side_by_side::compare([&] { scene.Tick(5000); }, [&] { scene.Tick(5000); });
  if (mostBytesOver(10'000) > early + (128 << 10)) throw std::runtime_error("the memory grows");
  ExpectNoErrors(scene);
}

}  // namespace
}  // namespace zadaradud
