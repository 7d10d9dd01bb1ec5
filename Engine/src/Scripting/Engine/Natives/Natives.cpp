#include "Scripting/Engine/Natives/Natives.h"

#include <exception>
#include <vector>

#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kNativesPerLookAtTheClock = 32;

ScriptEngineContext& ContextOf(JSContext* js) { return *static_cast<ScriptEngineContext*>(JS_GetContextOpaque(js)); }

// Ends a late call as the runtime itself would.
JSValue ThrowInterrupt(JSContext* js) {
  JS_ThrowInternalError(js, "interrupted");
  const JSValue error = JS_GetException(js);
  JS_SetUncatchableError(js, error);
  return JS_Throw(js, error);
}

JSValue Run(const Native& native, ScriptEngineContext& context, std::span<JSValueConst> arguments) {
  try {
    NativeCall call(context, arguments);
    return native.run(call);
  } catch (const NativeCall::Interrupted&) {
    return JS_UNDEFINED;
  } catch (const std::exception& e) {
    return JS_ThrowInternalError(context.js(), "%s", e.what());
  }
}

JSValue NativeThunk(JSContext* js, JSValueConst, int argc, JSValueConst* argv, int index) {
  ScriptEngineContext& context = ContextOf(js);
  ++g_call_counts.nativeCalls;
  g_call_counts.nativesCalled[index] = true;
  const JSValue result = Run(AllNatives()[index], context, {argv, static_cast<std::size_t>(argc)});
  if (context.nativesUntilTheClock-- == 0) {
    context.nativesUntilTheClock = kNativesPerLookAtTheClock;
    context.watchdog.KeepGoing();
  }
  if (!context.watchdog.interrupted()) return result;
  JS_FreeValue(js, result);
  return ThrowInterrupt(js);
}

JSValue RunJobs(JSContext* js, JSValueConst, int, JSValueConst*) {
  ScriptEngineContext& context = ContextOf(js);
  if (!context.InNestedCall()) context.PumpJobs();
  return context.watchdog.interrupted() ? ThrowInterrupt(js) : JS_UNDEFINED;
}

}  // namespace

std::span<const Native> AllNatives() {
  // Never destroyed: a scene may go while the process ends.
  static const std::vector<Native>& natives = *[] {
    auto* const all = new std::vector<Native>;
    for (const auto family : {HostNatives(), SceneNatives(), LayerNatives(), EffectNatives(), PlaybackNatives(),
                              PuppetNatives(), ModelDataNatives()})
      all->insert(all->end(), family.begin(), family.end());
    return all;
  }();
  return natives;
}

ScriptValue NewNatives(JSContext* js) {
  ScriptValue natives(js, JS_NewObjectProto(js, JS_NULL));
  int index = 0;
  for (const Native& native : AllNatives()) {
    if (natives.IsException()) break;
    const JSValue function = JS_NewCFunctionMagic(js, NativeThunk, native.name, 0, JS_CFUNC_generic_magic, index++);
    if (JS_IsException(function) || JS_SetPropertyStr(js, natives.get(), native.name, function) < 0)
      natives = {js, JS_EXCEPTION};
  }
  return natives;
}

ScriptValue NewJobRunner(JSContext* js) { return {js, JS_NewCFunction(js, RunJobs, "runJobs", 0)}; }

}  // namespace zadaradud
