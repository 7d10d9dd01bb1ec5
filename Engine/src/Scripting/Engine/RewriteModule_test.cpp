#include "Scripting/Engine/RewriteModule.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

#include "Scripting/Engine/ScriptValue.h"
#include "Scripting/Engine/TestScene.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

// What "update" gives when the source runs as a real module, beside a stand-in for the library's modules.
std::string AsAModule(const std::string& source) {
  constexpr std::string_view kLibrary =
      "export const mix = (a, b, v) => a + (b - a) * v, deg2rad = Math.PI / 180; export default {mix, deg2rad};";
  const std::unique_ptr<JSRuntime, void (*)(JSRuntime*)> runtime(JS_NewRuntime(), JS_FreeRuntime);
  const std::unique_ptr<JSContext, void (*)(JSContext*)> context(JS_NewContext(runtime.get()), JS_FreeContext);
  JSContext* const js = context.get();
  const auto run = [js](std::string_view text, const char* name, int type) {
    ScriptValue result(js, JS_Eval(js, text.data(), text.size(), name, type));
    EXPECT_FALSE(result.IsException()) << ToText(js, ScriptValue(js, JS_GetException(js)).get(), 200).value_or("");
    return result;
  };
  run(kLibrary, "WEMath", JS_EVAL_TYPE_MODULE);
  run(source + "\n;globalThis.answer = update();", "script", JS_EVAL_TYPE_MODULE);
  return ToText(js, run("answer", "answer", JS_EVAL_TYPE_GLOBAL).get(), 1000).value_or("");
}

TEST(RewriteModule, KeepsWhatAModuleMeans) {
  const std::string sources[] = {
      // Every form of import.
      "import * as M from 'WEMath'; export function update() { return '' + M.mix(1, 3, 0.25); }",
      "import*as M from\"WEMath\"\nexport function update() { return '' + M.deg2rad; }",
      "import M from 'WEMath' \t; export function update() { return '' + M.mix(1, 3, 2); }",
      "import {mix} from 'WEMath'; export function update() { return '' + mix(0, 8, 0.5); }",
      "import {\n mix as blend ,\n deg2rad,\n}\nfrom 'WEMath'\nexport function update() { return blend(0, 1, 1) + ' ' "
      "+ deg2rad; }",
      "import {} from 'WEMath'; import 'WEMath'\n;[1].map(String); export function update() { return 'bare'; }",
      // Every form of export.
      "export const a = 1, b = 2; export let c = 3;export var d = 4; export class E {}\n"
      "export async function f() {} export function update() { return [a, b, c, d, E.name, f.name].join(); }",
      "export default function update() { return 'default'; }",
      "let n = 0; export\ndefault\n++n; export function update() { return 'n' + n; }",
      "export default class Moon {} export function update() { return Moon.name; }",
      "function update() { return 'list'; }\nexport {\nupdate\n}\nexport { mix } from 'WEMath';",
      "\xEF\xBB\xBF\u00a0export\u00a0function update() { return 'blanks'; }",
      // What only looks like either.
      R"(export function update() { return " export const a" + ' import "b"; \' export \\' + " export "; })",
      "// export ' \r/* import a from \"b\"; ` */ export function update() { return /* export */ 'comments'; }",
      "export function update() { return ` export ${ {a: ` import 'x' ${1}`}.a } export \\${ \\` export `; } export "
      "{\n};",
      "export function update() { return `${/ export `/.source}${ ' export }' } export `; }",
      R"(const r = / export [/'] import "a" \/ export /; export function update() { return r.source; })",
      "/ export '/.test(''); export function update() { return typeof / export \"/ + / export `/.source; }",
      "const a = 8, b = [a][0] / 2; export const c = (a) / 2; export const d = a / 2; export const e = '8' / 2;"
      " export const f = `8` / 2; export function update() { return [b, c, d, e, f].join(); }",
      "const o = {import: 1, export: 2}, imported = 3, reexport = 4;\n"
      "export function update() { return [o.import , o.export , imported, reexport ].join(); }",
  };
  ScriptEngine engine;
  engine.SetLimits(testing::LimitsOnACountingClock());
  for (const std::string& source : sources) {
    const std::string expected = AsAModule(source);
    EXPECT_NE(expected, "") << source;
    EXPECT_EQ(engine.Evaluate(source, {}, DynamicValue(std::string()), {})->getString(), expected) << source;
    EXPECT_EQ(std::ranges::count(RewriteModule(source), '\n'), std::ranges::count(source, '\n')) << source;
  }
}

TEST(RewriteModule, LeavesWhatIsMalformedAsItIs) {
  for (const char* source : {"import a, {b} from 'c'", "import type from 'a'", "import('a')", "import.meta",
                             "import * from 'a'", "import {a as } from 'b'", "import {a", "import a from 'b", "import",
                             "export{a}", "export", "'\\", "`${", "/[", "/*"})
    EXPECT_EQ(RewriteModule(source), source);
}

TEST(RewriteModule, LetsNoNameOfAModuleBreakOutOfItsQuotes) {
  EXPECT_EQ(RewriteModule("import a from \"b');c('\\\n\""), "var a = __zvNs('b\\');c(\\'\\\\');\n");
}

}  // namespace
}  // namespace zadaradud
