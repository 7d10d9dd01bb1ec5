// A wallpaper of small tiles, each of which paints one built-in uniform as its colour.
#include <gtest/gtest.h>

#include <array>
#include <ctime>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Tests/Wallpapers/Player.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using Json = nlohmann::json;
using Rgb = std::array<double, 3>;

constexpr int kColumns = 16, kTile = 20, kWidth = 320, kHeight = 180;

struct Tile {
  std::string uniforms;    // "type name", separated by semicolons
  std::string expression;  // of a vec3 from 0 to 1
  Rgb colour;
};

Rgb centre(std::size_t tile) {
  return {(double(tile % kColumns) + 0.5) * kTile, kHeight - (double(tile / kColumns) + 0.5) * kTile, 0};
}

// Every tile stands on its left side, so that matrices have something to turn.
std::vector<Tile> tiles() {
  std::vector<Tile> tiles;
  const auto add = [&](const std::string& uniforms, const std::string& expression, Rgb colour) {
    tiles.push_back({uniforms, expression, colour});
  };
  // On the canvas, the point two to the right of the tile's middle is two above it.
  const auto onCanvas = [&](const std::string& matrix) {
    const Rgb at = centre(tiles.size());
    add("mat4 " + matrix, "mul(vec4(2.0, 0.0, 0.0, 1.0), " + matrix + ").xyz / vec3(320.0, 180.0, 1.0)",
        {at[0] / kWidth, (at[1] + 2) / kHeight, 0});
  };
  const auto onScreen = [&](const std::string& matrix) {
    const Rgb at = centre(tiles.size());
    add("mat4 " + matrix, "vec3(mul(vec4(2.0, 0.0, 0.0, 1.0), " + matrix + ").xy * 0.5 + 0.5, 0.0)",
        {at[0] / kWidth, (at[1] + 2) / kHeight, 0});
  };
  const auto thereAndBack = [&](const std::string& matrix) {
    add("mat4 " + matrix + "; mat4 " + matrix + "Inverse",
        "mul(mul(vec4(0.1, 0.2, 0.3, 1.0), " + matrix + "), " + matrix + "Inverse).xyz", {0.1, 0.2, 0.3});
  };
  for (const char* matrix : {"g_ModelMatrix", "g_AltModelMatrix", "g_LayerModelMatrix", "g_EffectModelMatrix"})
    onCanvas(matrix);
  for (const char* matrix : {"g_ModelViewProjectionMatrix", "g_EffectModelViewProjectionMatrix"}) onScreen(matrix);
  for (const char* matrix : {"g_ModelMatrix", "g_ModelViewProjectionMatrix", "g_EffectModelViewProjectionMatrix"})
    thereAndBack(matrix);
  for (const char* matrix : {"g_ViewProjectionMatrix", "g_AltViewProjectionMatrix"})
    add(std::string("mat4 ") + matrix,
        std::string("vec3(mul(vec4(80.0, 45.0, 0.0, 1.0), ") + matrix + ").xy * 0.5 + 0.5, 0.0)", {0.25, 0.25, 0});
  for (const char* matrix : {"g_NormalModelMatrix", "g_AltNormalModelMatrix"})
    add(std::string("mat3 ") + matrix, std::string("mul(vec3(0.6, -0.2, 0.4), ") + matrix + ")", {0.2, 0.6, 0.4});

  const std::time_t now = std::time(nullptr);
  const std::tm local = *std::localtime(&now);
  const double day = (local.tm_hour * 60 + local.tm_min) / 1440.0;
  add("float g_Time", "vec3(g_Time > 0.0, g_Time < 600.0, 0.0)", {1, 1, 0});
  add("float g_Frametime", "vec3(g_Frametime > 0.0, g_Frametime < 10.0, 0.0)", {1, 1, 0});
  add("float g_Daytime", "CAST3(g_Daytime)", {day, day, day});
  add("float g_DayTime", "CAST3(g_DayTime)", {day, day, day});

  add("vec2 g_PointerPosition", "vec3(g_PointerPosition, 0.0)", {0.25, 0.75, 0});
  add("vec2 g_PointerPositionLast", "vec3(g_PointerPositionLast, 0.0)", {0.25, 0.75, 0});
  add("vec4 g_PointerState", "vec3(g_PointerState.xy, 0.0)", {1, 1, 0});

  add("vec3 g_Screen", "g_Screen / vec3(640.0, 360.0, 4.0)", {0.5, 0.5, 4.0 / 9});
  add("vec2 g_TexelSize", "vec3(g_TexelSize * vec2(160.0, 90.0), 0.0)", {0.5, 0.5, 0});
  add("vec2 g_TexelSizeHalf", "vec3(g_TexelSizeHalf * vec2(160.0, 90.0), 0.0)", {0.25, 0.25, 0});
  add("float g_TextureReductionScale", "CAST3(g_TextureReductionScale * 0.5)", {0.5, 0.5, 0.5});
  add("vec4 g_Texture0Resolution", "g_Texture0Resolution.xyz / 64.0", {0.5, 0.25, 0.5});
  add("vec4 g_Texture1Resolution", "vec3(g_Texture1Resolution.zw / vec2(640.0, 360.0), 0.0)", {0.5, 0.5, 0});

  add("vec4 g_Color4", "g_Color4.rgb * g_Color4.a", {0.4, 0.3, 0.1});
  add("vec3 g_Color", "g_Color", {0.8, 0.6, 0.2});
  add("float g_Alpha", "CAST3(g_Alpha)", {0.5, 0.5, 0.5});
  add("float g_UserAlpha", "CAST3(g_UserAlpha)", {0.5, 0.5, 0.5});
  add("vec3 g_LightAmbientColor", "g_LightAmbientColor", {0.3, 0.2, 0.1});
  add("vec3 g_LightSkylightColor", "g_LightSkylightColor", {0.1, 0.5, 0.9});

  add("vec3 g_OrientationRight", "g_OrientationRight", {1, 0, 0});
  add("vec3 g_OrientationUp", "g_OrientationUp", {0, 1, 0});
  add("vec3 g_OrientationForward", "g_OrientationForward", {0, 0, 1});
  add("float g_AudioSpectrum16Left[16]", "CAST3(1.0 - g_AudioSpectrum16Left[3])", {1, 1, 1});
  return tiles;
}

std::string fragmentOf(const Tile& tile) {
  std::string text = "uniform sampler2D g_Texture0;\nuniform sampler2D g_Texture1;\n";
  std::string rest = tile.uniforms;
  for (std::size_t end; !rest.empty(); rest = end == rest.npos ? "" : rest.substr(end + 2)) {
    end = rest.find(';');
    text += "uniform " + rest.substr(0, end) + ";\n";
  }
  // Both textures are sampled, or their sizes would be nobody's business.
  return text +
         "void main() {\n\tvec3 nothing = (texSample2D(g_Texture0, CAST2(0.5)) + texSample2D(g_Texture1, "
         "CAST2(0.5))).rgb"
         " * 0.0;\n\tgl_FragColor = vec4(" +
         tile.expression + " + nothing, 1.0);\n}\n";
}

constexpr char kVertex[] = R"(attribute vec3 a_Position;
uniform mat4 g_ModelViewProjectionMatrix;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
}
)";

void write(const zadaradud::testing::TemporaryFolder& folder, const std::vector<Tile>& tiles) {
  Json objects = Json::array();
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    const std::string name = "tile" + std::to_string(i);
    const Rgb at = centre(i);
    objects.push_back({{"id", i + 1},
                       {"name", name},
                       {"image", "models/" + name + ".json"},
                       {"origin", std::to_string(at[0]) + " " + std::to_string(at[1]) + " 0"},
                       {"angles", "0 0 1.5707964"},
                       {"color", "0.8 0.6 0.2"},
                       {"alpha", 0.5}});
    const Json model = {{"material", "materials/" + name + ".json"}, {"width", kTile}, {"height", kTile}};
    const Json pass = {{"shader", name}, {"blending", "normal"}, {"textures", {"grey", "_rt_FullFrameBuffer"}}};
    folder.Write("models/" + name + ".json", model.dump());
    folder.Write("materials/" + name + ".json", Json{{"passes", {pass}}}.dump());
    folder.Write("shaders/" + name + ".vert", kVertex);
    folder.Write("shaders/" + name + ".frag", fragmentOf(tiles[i]));
  }
  const Json general = {{"orthogonalprojection", {{"width", kWidth}, {"height", kHeight}}},
                        {"ambientcolor", "0.3 0.2 0.1"},
                        {"skylightcolor", "0.1 0.5 0.9"},
                        {"bloom", false}};
  const Json camera = {{"center", "0 0 -1"}, {"eye", "0 0 0"}, {"up", "0 1 0"}};
  folder.Write("scene.json", Json{{"camera", camera}, {"general", general}, {"objects", objects}}.dump());
  folder.Write("project.json", R"({"type": "scene", "file": "scene.json", "general": {"properties": {}}})");
  ASSERT_EQ(std::system(("convert -size 32x16 xc:gray " + (folder.path() / "materials/grey.png").string()).c_str()), 0);
}

TEST(BuiltInUniforms, ReachTheShadersOfAWallpaper) {
  const zadaradud::testing::TemporaryFolder folder;
  const std::vector<Tile> painted = tiles();
  write(folder, painted);
  Player player({.source = folder.path() / "project.json"});
  player.point(0.25, 0.75);
  const Picture shown = player.picture(10);
  ASSERT_EQ(shown.width, kWidth) << player.problem();
  for (std::size_t i = 0; i < painted.size(); ++i) {
    const Rgb at = centre(i);
    const std::uint8_t* const colour = shown.at(int(at[0]), kHeight - int(at[1]));
    for (int channel = 0; channel < 3; ++channel)
      EXPECT_NEAR(colour[channel] / 255.0, painted[i].colour[channel], 2.0 / 255)
          << painted[i].uniforms << ", channel " << channel;
  }
}

}  // namespace
}  // namespace wallpapers
