#include "Tests/Renderer/WallpaperFolder.h"

#include <cstdlib>
#include <stdexcept>

namespace wallpapers {
namespace {

using zadaradud::testing::ReadFile;

const std::string kExamples = ZORVANE_ROOT "/Examples/";

constexpr char kFragmentHead[] = R"(uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
)";

constexpr std::pair<const char*, const char*> kFragments[] = {
    {"tint", R"(uniform vec3 u_Color; // {"material":"color","default":"0.9 0.7 0.8"}
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord) * vec4(u_Color, 1.0); })"},
    {"wave", R"(uniform float g_Time;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord + 0.1 * sin(7.0 * g_Time + 5.0 * v_TexCoord.yx)); })"},
    {"mix", R"(uniform sampler2D g_Texture1; // {"hidden":true}
void main() {
  gl_FragColor = 0.4 * texSample2D(g_Texture0, v_TexCoord) + 0.6 * texSample2D(g_Texture1, 0.9 * v_TexCoord).gbra;
})"},
    {"blur", R"(uniform vec4 g_Texture0Resolution;
void main() {
  vec4 sum = CAST4(0.0);
  for (int y = -2; y <= 2; ++y)
    for (int x = -2; x <= 2; ++x)
      sum += texSample2D(g_Texture0, v_TexCoord + vec2(float(x), float(y)) / g_Texture0Resolution.xy);
  gl_FragColor = sum / 25.0;
})"},
    {"veil", R"(uniform float u_Alpha; // {"material":"alpha","default":0}
void main() { gl_FragColor = vec4(0.2, 0.9, 0.4, u_Alpha); })"}};

}  // namespace

std::string numbers(std::initializer_list<double> values) {
  std::string text;
  for (const double value : values) text += (text.empty() ? "" : " ") + std::to_string(value);
  return text;
}

Json keyframes(const std::vector<double>& from, const std::vector<double>& to, int start, int end) {
  Json animation{{"options", {{"fps", 30}, {"length", end + 1}, {"mode", "single"}}}};
  for (std::size_t i = 0; i < from.size(); ++i) {
    animation["c" + std::to_string(i)] =
        Json::array({{{"frame", start}, {"value", from[i]}}, {{"frame", end}, {"value", to[i]}}});
  }
  return {{"value", from.size() == 1 ? Json(from[0]) : Json(numbers({from[0], from[1], from[2]}))},
          {"animation", animation}};
}

WallpaperFolder::WallpaperFolder(int width, int height) : width_(width), height_(height) {
  scene = {{"camera", {{"center", "0 0 -1"}, {"eye", "0 0 0"}, {"up", "0 1 0"}}},
           {"general",
            {{"orthogonalprojection", {{"width", width}, {"height", height}}},
             {"clearcolor", "0.2 0.2 0.4"},
             {"bloom", false}}},
           {"objects", Json::array()}};
  const std::string vertex = ReadFile(kExamples + "afterglow/shaders/effects/glow.vert");
  for (const auto& [name, text] : kFragments) {
    folder_.Write("shaders/" + std::string(name) + ".vert", vertex);
    folder_.Write("shaders/" + std::string(name) + ".frag", std::string(kFragmentHead) + text + "\n");
  }
}

std::string WallpaperFolder::write(const std::string& kind, const Json& content) {
  const std::string name = kind + "/" + std::to_string(++files_) + ".json";
  folder_.Write(name, content.dump());
  return name;
}

std::string WallpaperFolder::material(const std::string& shader, const std::string& blending,
                                      const std::vector<std::string>& textures, const Json& constants) {
  const Json pass{{"shader", shader},
                  {"blending", blending},
                  {"cullmode", "nocull"},
                  {"depthtest", "disabled"},
                  {"depthwrite", "disabled"},
                  {"textures", textures},
                  {"constantshadervalues", constants}};
  return write("materials", {{"passes", Json::array({pass})}});
}

std::string WallpaperFolder::model(const std::string& material, int width, int height) {
  return write("models", {{"material", material}, {"width", width}, {"height", height}});
}

std::string WallpaperFolder::effect(const Json& passes, const Json& buffers) {
  return write("effects", {{"version", 1}, {"name", "Effect"}, {"fbos", buffers}, {"passes", passes}});
}

std::string WallpaperFolder::paint(const std::string& arguments) {
  const std::string name = "picture" + std::to_string(++files_);
  const std::string file = folder_.Write("materials/" + name + ".png", "");
  if (std::system(("convert " + arguments + " -depth 8 png32:" + file).c_str()) != 0)
    throw std::runtime_error("ImageMagick painted nothing");
  return name;
}

std::string WallpaperFolder::borrow(const std::string& picture) {
  const std::string name = "picture" + std::to_string(++files_);
  folder_.Write("materials/" + name + ".png", ReadFile(kExamples + picture));
  return name;
}

Json& WallpaperFolder::addLayer(const std::string& model) {
  Json& layers = scene["objects"];
  const std::size_t id = layers.size() + 1;
  layers.push_back({{"id", id},
                    {"name", "Layer " + std::to_string(id)},
                    {"image", model},
                    {"origin", numbers({width_ / 2.0, height_ / 2.0, 0})}});
  return layers.back();
}

Json& WallpaperFolder::addPicture(const std::string& picture, int width, int height) {
  return addLayer(model(material("genericimage2", "translucent", {picture}), width, height));
}

std::string WallpaperFolder::project() const {
  folder_.Write("scene.json", scene.dump(1));
  return folder_.Write(
      "project.json",
      Json{{"type", "scene"}, {"file", "scene.json"}, {"general", {{"properties", properties}}}}.dump());
}

}  // namespace wallpapers
