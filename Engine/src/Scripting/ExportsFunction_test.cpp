#include "Scripting/ExportsFunction.h"

#include <gtest/gtest.h>

namespace zadaradud {
namespace {

TEST(ExportsFunction, FindsExportedDeclarationsOnly) {
  const std::pair<const char*, bool> cases[] = {
      {"export function update(value) { return value; }", true},
      {"let a = 1;export\n  function\tupdate (value) {}", true},
      {"export\u00a0function update", true},
      {"\ufeffexport function update() {}", true},
      {"export function updateAll() {}\nexport function update() {}", true},
      {"function update() {}", false},
      {"export function updates() {}", false},
      {"export function update\u00e9() {}", false},
      {"export async function update() {}", false},
      {"export default function update() {}", false},
      {"export const update = function update() {}", false},
      {"export { update }", false},
      {"reexport function update() {}", false},
      {"exportfunction update() {}", false},
      {"export function", false},
      {"export", false},
      {"", false},
  };
  for (const auto& [script, exports] : cases) EXPECT_EQ(ExportsFunction(script, "update"), exports) << script;
}

}  // namespace
}  // namespace zadaradud
