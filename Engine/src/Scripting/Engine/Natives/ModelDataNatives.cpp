#include <cmath>

#include "Scripting/Engine/Natives/MakeLayer.h"
#include "Scripting/Engine/Natives/ModelDataInput.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

JSValue Refuse(NativeCall& c, std::string_view reason) {
  return JS_ThrowSyntaxError(c.js, "%.*s", static_cast<int>(reason.size()), reason.data());
}

bool InGlobalScope(const NativeCall& c) {
  return c.context.currentEntry == LibFn::Make || c.context.currentEntry == LibFn::None;
}

// False leaves an exception. builds: the data make the model anew.
bool Read(NativeCall& c, ModelDataInput& input, JSValueConst configuration, std::uint32_t token, bool builds) {
  const bool create = builds && token == MadeByScripts::kNoModel;
  c.context.nativesUntilTheClock = 0;
  if (!input.Read(configuration, create, [&] { return c.context.watchdog.KeepGoing(); })) {
    if (!input.error().empty()) Refuse(c, input.error());
    return false;
  }
  if (!builds || c.context.made.HasRoomForModel(token, input.update())) return true;
  Refuse(c, "Too much model data");
  return false;
}

JSValue Create(NativeCall& c) {
  if (!c.HasScene()) return Nothing();
  if (InGlobalScope(c)) return Refuse(c, "createModelData cannot be called from global scope.");
  if (!JS_IsObject(c[0])) return Nothing();
  ModelDataInput input(c.js);
  if (!Read(c, input, c[0], MadeByScripts::kNoModel, true)) return JS_EXCEPTION;

  std::string error;
  const std::uint32_t token =
      WhileLoading(c, [&] { return c.scene.modelData->CreateModelData(input.update(), error); });
  if (!error.empty()) return Refuse(c, error);
  if (token == MadeByScripts::kNoModel) return Nothing();
  c.context.made.ReplaceModel(token, input.update());
  return c.Answer(token);
}

JSValue Update(NativeCall& c) {
  if (!c.HasScene()) return Nothing();
  const bool replace = c.Flag(2);
  if (replace && (c.context.currentEntry == LibFn::Evaluate || c.context.currentEntry == LibFn::RunUpdateListeners))
    return Refuse(c, "IModelData.replace cannot be called in update.");
  if (c.count() < 2) return Nothing();
  // The token first: once the input points into the script's memory, no script code may run.
  std::uint32_t token = 0;
  if (JS_ToUint32(c.js, &token, c[0]) < 0) return JS_EXCEPTION;
  ModelDataInput input(c.js);
  if (!Read(c, input, c[1], token, replace && token != MadeByScripts::kNoModel)) return JS_EXCEPTION;

  std::string error;
  const auto update = [&] { return c.scene.modelData->UpdateModelData(token, input.update(), replace, error); };
  if (!(replace ? WhileLoading(c, update) : update())) return Refuse(c, error);
  if (replace) c.context.made.ReplaceModel(token, input.update());
  return Nothing();
}

JSValue Destroy(NativeCall& c) {
  if (!c.HasScene()) return Nothing();
  if (InGlobalScope(c)) return Refuse(c, "destroyModelData cannot be called from global scope.");
  const double token = JS_IsNumber(c[0]) ? c.Number(0) : -1;
  if (!(token >= 0 && token <= 4294967295.0 && std::trunc(token) == token)) return Nothing();
  c.scene.modelData->DestroyModelData(static_cast<std::uint32_t>(token));
  c.context.made.RemoveModel(static_cast<std::uint32_t>(token));
  return Nothing();
}

JSValue Layer(NativeCall& c) {
  if (c.count() < 2) return c.Answer("");
  std::uint32_t token = 0;
  if (JS_ToUint32(c.js, &token, c[0]) < 0) return JS_EXCEPTION;
  const std::string_view creator = c.Text(1);
  const auto unlessOff = [&](std::size_t i) { return !c.Given(i) || c.Flag(i); };
  const ModelDataLayerOptions options{.perspective = c.Flag(2),
                                      .castshadow = unlessOff(3),
                                      .solid = unlessOff(4),
                                      .disablepropagation = c.Flag(5),
                                      .reflected = unlessOff(6)};
  return MakeLayer(
      c, [&] { return c.scene.modelData->CreateModelDataLayer(token, options, creator); }, token);
}

constexpr Native kNatives[] = {
    {"modelDataCreate", Create},
    {"modelDataUpdate", Update},
    {"modelDataDestroy", Destroy},
    {"modelDataLayer", Layer},
};

}  // namespace

std::span<const Native> ModelDataNatives() { return kNatives; }

}  // namespace zadaradud
