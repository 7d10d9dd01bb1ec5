// Wallpapers in each of which one thing moves, in fits and starts, and nothing else does: a shortcut that overlooks it
// finds no other reason to draw.
#pragma once

#include <ostream>
#include <string>
#include <string_view>

#include "Media/TestClips.h"
#include "Tests/Puppets/Stage.h"

namespace wallpapers {

struct Mover {
  enum Follows { kItself, kClip, kSound };

  const char* name;
  std::string_view objects;
  Follows follows = kItself;
  std::string_view script = "";  // runs in every third frame, with the number `beat`

  bool names(std::string_view word) const { return objects.find(word) != std::string_view::npos; }
};

inline void PrintTo(const Mover& mover, std::ostream* out) { *out << mover.name; }

inline const Mover kMovers[] = {
    {"Clip", R"({"image": "film.json", "size": "40 40"})", Mover::kClip},
    {"ClipOnAPuppet", R"({"image": "models/screen.json", "size": "32 32"})", Mover::kClip},
    {"ClipOnAParticle", R"({"particle": "firefly.json"})", Mover::kClip},
    {"TextOfOneWidth", R"({"name": "it", "text": "0", "pointsize": 8})", Mover::kItself, "it().text = `${beat % 10}`"},
    {"TextThatGrows", R"({"name": "it", "text": "", "pointsize": 3, "outline": true})", Mover::kItself,
     "it().text = 'abcdefghijk'.slice(0, beat + 1)"},
    {"Particles", R"({"name": "it", "particle": "sparks.json"})", Mover::kItself,
     "if (beat % 3 == 0) it().emitParticles(5 + 9 * beat)"},
    {"Rope", R"({"name": "it", "particle": "rope.json"})", Mover::kItself, "it().emitParticles(2 + beat % 4)"},
    {"Puppet", R"({"image": "models/doll.json", "size": "32 32", "animationlayers": [{"animation": 1}]})"},
    {"LayerOnABone", R"({"id": 7, "image": "models/doll.json", "size": "32 32", "origin": "-40 48 0",
                         "animationlayers": [{"animation": 1}]},
                        {"image": "card.json", "size": "9 9", "parent": 7, "attachment": "hand"})"},
    {"ScriptModel", "", Mover::kItself, R"(
       const corners = new Float32Array([40, 20, 0, 90, 20, 0, 90, 30 + 4 * (beat >> 1), 0, 40, 70, 0]);
       const faces = new Uint16Array([0, 1, 2, 0, 2, (beat + 1) & 2 ? 3 : 2]);
       if (shared.model) return shared.model.applyData(beat % 2 ? {indexBuffer: faces} : {vertexBuffer: corners});
       shared.model = thisScene.createModelData({vertexBuffer: corners, indexBuffer: faces, vertexFormat: ['position'],
         material: 'materials/solid.json', isVertexBufferDynamic: true, isIndexBufferDynamic: true});
       thisScene.createLayer({model: shared.model}).origin = new Vec3(0, 0, 0);)"},
    {"Light", R"({"image": "wall.json", "size": "100 80"},
                 {"name": "it", "light": "lpoint", "origin": "64 48 20", "color": "1 1 1", "radius": 90, "intensity": 1})",
     Mover::kItself,
     "if (beat % 2) it().origin = new Vec3(20 + 8 * beat, 48, 20); else it().color = new Vec3(1, beat / 10, 0)"},
    {"Glow", R"({"name": "it", "light": "lpoint", "color": "1 1 1", "radius": 40, "intensity": 1,
                 "castvolumetrics": true})",
     Mover::kItself, "if (beat % 2) it().origin = new Vec3(20 + 8 * beat, 48, 0); else it().intensity = 1 + beat / 4"},
    {"ShadowOfBones", R"({"image": "wall.json", "size": "100 80"},
                         {"model": "models/statue.mdl", "origin": "-20 48 50", "animationlayers": [{"animation": 1}]},
                         {"light": "lpoint", "origin": "-100 48 100", "color": "1 1 1", "radius": 900, "intensity": 1,
                          "castshadow": true})"},
    {"BandsInAShader", R"({"image": "bars.json", "size": "64 40"})", Mover::kSound},
    {"BandsInAnEffect", R"({"image": "card.json", "size": "64 40", "effects": [{"file": "effects/bars.json"}]})",
     Mover::kSound},
};

inline void WriteFilesOf(const Mover& mover, const puppets::Stage& stage) {
  using namespace puppets;
  const auto picture = [&](const std::string& name, const json& pass) {
    stage.WriteMaterial(name, pass);
    stage.Write(name + ".json", json{{"material", "materials/" + name + ".json"}}.dump());
  };
  picture("card", R"({"shader": "genericimage2", "textures": ["util/white"]})"_json);
  picture("wall", R"({"shader": "genericimage2", "textures": ["util/white"], "combos": {"LIGHTING": 1}})"_json);
  picture("film", R"({"shader": "genericimage2", "textures": ["clip"]})"_json);
  picture("bars", {{"shader", "bars"}});
  stage.Write("effects/bars.json", R"({"passes": [{"material": "materials/bars.json"}]})");
  stage.Write("shaders/bars.vert", zadaradud::testing::ReadFile(stage.Path("shaders/swap.vert")));
  stage.Write("shaders/bars.frag", R"(uniform float g_AudioSpectrum16Left[16];
    varying vec2 v_TexCoord;
    void main() { gl_FragColor = vec4(g_AudioSpectrum16Left[int(v_TexCoord.x * 15.99)], 0.2, 0.0, 1.0); })");

  const auto particles = [&](const std::string& name, const std::string& kind, const std::string& texture, int atOnce,
                             double life, double speed) {
    stage.WriteMaterial(name, {{"shader", "genericparticle"}, {"textures", {texture}}});
    const json file{
        {"material", "materials/" + name + ".json"},
        {"maxcount", 200},
        {"renderer", {{{"name", kind}}}},
        {"emitter", {{{"name", "boxrandom"}, {"rate", 0}, {"instantaneous", atOnce}, {"distancemax", "30 30 0"}}}},
        {"initializer",
         {{{"name", "lifetimerandom"}, {"min", life}, {"max", life}},
          {{"name", "sizerandom"}, {"min", 12}, {"max", 12}},
          {{"name", "velocityrandom"}, {"min", -speed}, {"max", speed}}}},
        {"operator", {{{"name", "movement"}}}}};
    stage.Write(name + ".json", file.dump());
  };
  particles("firefly", "sprite", "clip", 1, 99, 0);
  particles("sparks", "sprite", "util/white", 0, 0.15, 90);
  particles("rope", "rope", "util/white", 0, 0.3, 0);

  const auto model = [&](const std::string& name, const std::string& material) {
    if (!mover.names("models/" + name)) return;
    json description = R"({"bones": [{}], "attachments": [{"name": "hand", "bone": 0}], "animations": [
      {"fps": 10, "frameCount": 4, "tracks": [[[0, 0, 0], [0, 0, 0], [0, 9, 0], [0, 9, 0], [0, 0, 0]]]}]})"_json;
    description["meshes"] = {Rectangles({{-6, -6, 6, 6, 0}}, material)};
    stage.WriteModel(name, description);
  };
  model("doll", "card");
  model("screen", "film");
  model("statue", "solid");
  if (mover.follows == Mover::kClip) {
    using namespace zadaradud::testing;
    Ffmpeg(NumberedPictures(20) + kH264 + "-threads 1 " + stage.Path("materials/clip.mp4"));
  }
}

// Beside a layer that stands still. With `effects`, the mover's pictures and texts go through one. Gives the project.
inline std::string WriteSceneOf(const Mover& mover, puppets::Stage& stage, bool effects) {
  using nlohmann::json;
  const json swap{{"file", "effects/swap.json"}};
  stage.document["general"]["lightconfig"] = {{"point", 1}, {"pointshadow", mover.names("castshadow") ? 1 : 0}};
  stage.document["objects"] = json::array();
  stage.Add(
      {{"image", "card.json"}, {"size", "20 9"}, {"origin", "12 6 0"}, {"color", "1 0.5 0"}, {"effects", {swap}}});
  for (json object : json::parse("[" + std::string(mover.objects) + "]")) {
    if (effects && (object.contains("image") || object.contains("text"))) object["effects"].push_back(swap);
    stage.Add(object);
  }
  if (!mover.script.empty()) {
    const std::string script =
        "const it = () => thisScene.getLayer('it');\nfunction step(beat) {" + std::string(mover.script) + R"(}
      let frame = 0;
      export function update(value) { if (frame % 3 == 0) step(frame / 3); ++frame; return value; })";
    stage.Add({{"visible", {{"value", true}, {"script", script}}}});
  }
  return stage.Save();
}

}  // namespace wallpapers
