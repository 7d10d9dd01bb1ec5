#include "Tests/Renderer/RandomWallpaper.h"

namespace wallpapers {
namespace {

Json ownBuffer(const char* name) { return {{"name", name}, {"format", "rgba_backbuffer"}, {"unique", true}}; }

}  // namespace

RandomWallpaper::RandomWallpaper(unsigned seed) : WallpaperFolder(kWidth, kHeight), random_(seed) {
  for (const char* picture : {"afterglow/materials/lamp.png", "afterglow/materials/spark.png",
                              "postcards/materials/leaf.png", "still-water/materials/shore.png"})
    pictures_.push_back(borrow(picture));
  sorted_ = seed % 4 == 0;
  calm_ = seed % 3 == 0;
  restless_ = !calm_ && chance(60);

  Json& general = scene["general"];
  general["bloom"] = !calm_ && chance(20);
  general["clearenabled"] = chance(90);
  if (chance(15)) general["clearcolor"] = lateChange({0.2, 0.2, 0.4}, {0.6, 0.1, 0.1});
  if (sorted_) {
    general["orthogonalprojection"] = nullptr;
    general["transparentsorting"] = true;
    scene["camera"] = {{"center", "24 16 0"}, {"eye", "24 16 40"}, {"up", "0 1 0"}};
  }
  const int layers = pick(2, 6);
  for (int i = 0; i < layers; ++i) addRandomLayer(layers);
}

Json RandomWallpaper::lateChange(const std::vector<double>& from, const std::vector<double>& to) {
  const int start = pick(4, 22);
  return keyframes(from, to, start, start + pick(1, 6));
}

void RandomWallpaper::addRandomLayer(int layers) {
  Json& layer = addCard(layers);
  place(layer);
  if (!calm_ && chance(25)) layer["colorBlendMode"] = pick(0, 1) ? 2 : 7;
  if (chance(10)) layer["visible"] = false;
  if (chance(15)) layer["alpha"] = lateChange({1}, {0.4});
  for (int effects = pick(0, calm_ ? 2 : 3); effects > 0; --effects) layer["effects"].push_back(randomEffect());
}

Json& RandomWallpaper::addCard(int layers) {
  // Few sizes, so that targets are alike.
  const int side = pick(0, 2) ? 24 : 16;
  const int kind = pick(calm_ ? 3 : 1, 10);
  if (kind <= 2) {
    Json& layer = addLayer("models/util/composelayer.json");
    layer["size"] = numbers({double(side), double(side)});
    return layer;
  }
  if (kind <= 4) {
    const int linked = pick(1, layers);
    return addPicture("_rt_imageLayerComposite_" + std::to_string(linked) + "_a", side, side);
  }
  if (kind == 5) {
    // A plain colour that begins or ends without any opacity.
    const Json alpha = chance(50) ? lateChange({0}, {0.6}) : lateChange({0.6}, {0});
    return addLayer(model(material("veil", "translucent", {pictures_[0]}, {{"alpha", alpha}}), side, side));
  }
  return addPicture(pictures_[pick(0, 3)], side, side);
}

void RandomWallpaper::place(Json& layer) {
  const auto somewhere = [&] {
    return std::vector<double>{double(pick(8, kWidth - 8)), double(pick(6, kHeight - 6)), sorted_ ? pick(-8, 8) : 0.0};
  };
  const std::vector<double> first = somewhere(), second = somewhere();
  layer["origin"] =
      chance(sorted_ ? 60 : 25) ? lateChange(first, second) : Json(numbers({first[0], first[1], first[2]}));
}

Json RandomWallpaper::randomEffect() {
  const int kind = pick(1, calm_ ? 4 : 10);
  if (kind <= 2) {
    const Json constants{{"color", lateChange({1, 0.9, 0.8}, {0.3, 0.9, 0.5})}};
    return {{"file", effectOf("tint")}, {"passes", Json::array({{{"constantshadervalues", constants}}})}};
  }
  if (kind == 3) return {{"file", effectOf(restless_ ? "wave" : "tint")}};
  if (kind == 4) return {{"file", calm_ ? twoSteps() : afterglow()}};
  if (effects_.empty() || chance(70)) effects_.push_back(effectWithBuffers());
  return {{"file", effects_[pick(0, 1) ? effects_.size() - 1 : 0]}};
}

// By way of a buffer and its copy, without a look back.
std::string RandomWallpaper::twoSteps() {
  const Json passes = Json::array({draw("previous", "", "first"),
                                   {{"command", "copy"}, {"source", "first"}, {"target", "second"}},
                                   draw(chance(70) ? "second" : "first", "", "")});
  return effect(passes, Json::array({ownBuffer("first"), ownBuffer("second")}));
}

// The usual feedback: the new picture is mixed with the last one, and copied for the next frame.
std::string RandomWallpaper::afterglow() {
  const Json passes = Json::array({draw("previous", "before", "now"),
                                   {{"command", "copy"}, {"source", "now"}, {"target", "before"}},
                                   draw(chance(50) ? "before" : "now", "", "")});
  return effect(passes, Json::array({ownBuffer("before"), ownBuffer("now")}));
}

std::string RandomWallpaper::effectWithBuffers() {
  Json buffers = Json::array();
  std::vector<std::string> names;
  for (int count = pick(1, 3); count > 0; --count) {
    const std::string name = names.emplace_back(1, char('a' + count));
    buffers.push_back(
        {{"name", name}, {"format", "rgba_backbuffer"}, {"unique", chance(65)}, {"scale", chance(12) ? 2 : 1}});
  }
  const auto buffer = [&] { return names[pick(0, int(names.size()) - 1)]; };
  const auto input = [&] { return chance(40) ? std::string("previous") : buffer(); };

  Json passes = Json::array();
  for (int steps = pick(1, 4); steps > 0; --steps) {
    const std::string first = input(), second = chance(50) ? input() : "", target = buffer();
    if (chance(60))
      passes.push_back(draw(first, second, target));
    else if (first != target)
      passes.push_back(
          {{"command", first != "previous" && chance(35) ? "swap" : "copy"}, {"source", first}, {"target", target}});
  }
  const std::string first = buffer(), second = chance(70) ? input() : "";
  passes.push_back(draw(first, second, ""));
  return effect(passes, buffers);
}

// Of one picture or two, into a buffer or the chain's next picture.
Json RandomWallpaper::draw(const std::string& first, const std::string& second, const std::string& target) {
  const char* const shader = !second.empty() ? "mix" : restless_ && chance(40) ? "wave" : "tint";
  Json pass{{"material", material(shader)}, {"bind", Json::array({{{"name", first}, {"index", 0}}})}};
  if (!second.empty()) pass["bind"].push_back({{"name", second}, {"index", 1}});
  if (!target.empty()) pass["target"] = target;
  return pass;
}

}  // namespace wallpapers
