// Whatever a document holds, its reader gives a record or says why not. Run it under the address sanitizer, and with
// other values for --gtest_random_seed to see other damage.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "Scene/Parse/wpscene/WPCameraObject.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Parse/wpscene/WPLightObject.h"
#include "Scene/Parse/wpscene/WPParticleObject.h"
#include "Scene/Parse/wpscene/WPScene.h"
#include "Scene/Parse/wpscene/WPShapeObject.h"
#include "Scene/Parse/wpscene/WPSoundObject.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

const std::map<std::string, std::string> kDocuments = {
    {"scene.json", R"({"version": 3, "camera": {"eye": "0 0 1", "up": [0, 1, 0], "paths": ["a.json"]},
      "general": {"orthogonalprojection": {"width": 1920, "height": 1080}, "clearcolor": {"user": "c", "value": "1 0 0"},
        "zoom": {"value": 1, "script": "export function update(v) {}"}, "ambientcolor": "0.3 0.3 0.3", "hdr": true,
        "bloomhdriterations": 8, "winddirection": "1 0 0", "windstrength": {"user": "w"}, "lightconfig": {"point": 4}}})"},
    {"image.json",
     R"({"id": 1, "parent": 2, "name": "sky", "image": "model.json", "origin": "960 540 0", "scale": [1, 1, 1],
      "visible": {"user": {"name": "v", "condition": "2"}, "value": true}, "alpha": {"animation": {"c0": []}, "value": 1},
      "color": "1 0 0", "size": "64 64", "config": {"passthrough": true}, "dependencies": [3, 4],
      "animationlayers": [{"animation": 1, "rate": 2}], "instance": {"usertextures": [{"name": "$mediaThumbnail",
      "type": "system"}]}, "effects": [{"file": "effect.json", "combos": {"MODE": 1}, "passes": [{"textures": ["t"]}]}]})"},
    {"model.json",
     R"({"material": "material.json", "width": 64, "height": 64, "puppet": "p.mdl", "cropoffset": "1 2"})"},
    {"material.json", R"({"passes": [{"shader": "s", "blending": "additive", "textures": ["util/white", null],
      "combos": {"A": 1}, "constantshadervalues": {"speed": 1, "tint": {"value": "1 2 3", "user": {"name": "t"}}}}]})"},
    {"effect.json",
     R"({"version": 1, "name": "blur", "fbos": [{"name": "half", "format": "r8", "scale": 2, "clear": "0 0 0 0"}],
      "passes": [{"material": "material.json", "target": "half", "compose": true, "conditions": [{"MODE": 1}]},
      {"command": "copy", "source": "half", "target": "half"}, {"material": "material.json", "bind": [{"name": "half",
      "index": 1, "conditions": [{"MODE": {"op": "ge", "value": 1}}]}]}], "functions": {"f": {"action": "clear", "fbos": ["half"]}}})"},
    {"particle.json",
     R"({"particle": "file.json", "origin": "1 2 3", "instanceoverride": {"alpha": {"user": "a", "value": 1},
      "colorn": "1 1 1", "controlpoint0": "1 2 3"}, "parallaxDepth": "1 1", "visible": true})"},
    {"file.json", R"({"material": "material.json", "maxcount": 100, "emitter": [{"name": "boxrandom", "sign": "1 0 -1",
      "controlpoint": 3, "distancemax": "1 2 3"}], "renderer": [{"name": "ropetrail", "length": 1, "segments": 4,
      "uvscrolling": true, "axis": "0 0 1"}], "controlpoint": [{"offset": "0 0 0", "flags": 1}], "initializer": [{}],
      "operator": [{}], "children": [{"name": "file.json", "maxcount": 2}], "flags": 4})"},
    {"light.json",
     R"({"light": "lspot", "usecookie": true, "cookie": "c", "color": "1 1 1", "intensity": {"user": "i"}})"},
    {"sound.json", R"({"sound": ["a.ogg"], "volume": {"user": {"name": "v"}, "value": 1}, "playbackmode": "random"})"},
    {"shape.json", R"({"shape": "quad", "effects": [{"file": "effect.json"}]})"},
    {"camera.json", R"({"camera": "c", "path": "p.json", "zoom": {"value": 2}, "fov": 60})"},
};

class Damage {
 public:
  explicit Damage(unsigned seed) : random_(seed) {}

  std::size_t Pick(std::size_t count) { return random_() % count; }

  // Puts something else in the place of a random part, or spoils a character of the text.
  std::string Inflict(const std::string& text) {
    if (Pick(4) == 0) {
      std::string spoilt = text;
      spoilt[Pick(spoilt.size())] = static_cast<char>(Pick(256));
      return spoilt;
    }
    json document = json::parse(text);
    json* part = &document;
    while (part->is_structured() && !part->empty() && Pick(6) > 0)
      part = &*std::next(part->begin(), Pick(part->size()));
    *part = Replacement(*part);
    return document.dump();
  }

 private:
  json Replacement(const json& part) {
    static const json kOdd[] = {nullptr,
                                true,
                                0,
                                -1,
                                1e300,
                                18446744073709551615u,
                                0.5,
                                "",
                                "1 x",
                                "nan inf -0x1p9",
                                "[",
                                json::array(),
                                json::object(),
                                {1, 2, 3},
                                {{"value", nullptr}},
                                {{"user", 1}},
                                {{{}}}};
    const std::size_t pick = Pick(std::size(kOdd) + 2);
    if (pick < std::size(kOdd)) return kOdd[pick];
    return pick == std::size(kOdd) ? json{{"value", part}} : json::array({part, part});
  }

  std::mt19937 random_;
};

template <class Record>
auto Reading(const fs::VFS& vfs) {
  return [&](const json& document) {
    if constexpr (requires(Record record) { record.FromJson(document, vfs); })
      return Record().FromJson(document, vfs);
    else
      return Record().FromJson(document);
  };
}

TEST(DamagedDocuments, GiveARecordOrAReason) {
  testing::TestAssets assets({kDocuments.begin(), kDocuments.end()});
  const std::pair<const char*, std::function<bool(const json&)>> readers[] = {
      {"scene.json", Reading<WPScene>(assets.vfs())},
      {"image.json", Reading<WPImageObject>(assets.vfs())},
      {"light.json", Reading<WPLightObject>(assets.vfs())},
      {"sound.json", Reading<WPSoundObject>(assets.vfs())},
      {"shape.json", Reading<WPShapeObject>(assets.vfs())},
      {"camera.json", Reading<WPCameraObject>(assets.vfs())},
      {"particle.json", Reading<WPParticleObject>(assets.vfs())},
  };
  testing::LogCapture log;
  Damage damage(static_cast<unsigned>(::testing::UnitTest::GetInstance()->random_seed()));
  int refused = 0;
  for (int round = 0; round < 3000; ++round) {
    const auto& [name, text] = *std::next(kDocuments.begin(), damage.Pick(kDocuments.size()));
    const std::string damaged = damage.Inflict(text);
    assets.Write(name, damaged);
    for (const auto& [document, read] : readers) {
      log.Take();
      json object;
      const bool usable = ReadAssetJson(assets.vfs(), document, object) && read(object);
      refused += !usable;
      // The builders speak for what isn't an object, and for sounds without a list.
      if (usable || !object.is_object() || document == std::string("sound.json")) continue;
      ASSERT_FALSE(log.Take().empty()) << document << " with " << name << ": " << damaged;
    }
    assets.Write(name, text);
  }
  EXPECT_GT(refused, 100);
}

}  // namespace
}  // namespace zadaradud::wpscene
