#include <gtest/gtest.h>

#include "Tests/Translation/Effect.h"

namespace translation {
namespace {

// A GPU has 32 places for them, so that some share one.
TEST(Varyings, MoreArriveThanThereArePlaces) {
  std::string declared, written, sum = "0.0";
  for (int i = 0; i < 48; ++i) {
    const std::string n = std::to_string(i), type = i % 3 == 0 ? "vec3 " : i % 3 == 1 ? "float " : "vec2 ";
    declared += "varying " + type + "v" + n + ";\n";
    written += "\tv" + n + " = " + n + " + a_Position.x;\n";
    sum += " + abs(v" + n + (i % 3 == 0 ? ".z" : i % 3 == 1 ? "" : ".y") + " - " + n + ")";
  }
  const std::string vertex = "attribute vec3 a_Position;\nvarying float v_Unread;\n" + declared +
                             "void main() {\n\tgl_Position = vec4(a_Position, 1.0);\n" + written + "}\n";
  const std::string fragment = declared + "void main() { gl_FragColor = CAST4((" + sum + ") / 48.0); }\n";
  const Picture drawn = Effect(gpu::systemDevice(), vertex, fragment).draw(8, 1);
  for (uint32_t x = 0; x < 8; ++x) EXPECT_NEAR(drawn.at(x, 0)[0], std::abs((float(x) + 0.5f) / 4 - 1), 1e-3f) << x;
}

}  // namespace
}  // namespace translation
