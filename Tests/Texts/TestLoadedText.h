#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextStyles.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/SceneNode.h"
#include "Scene/Text/TextAtlasImages.h"
#include "Scene/Text/TextMesh.h"
#include "Tests/Texts/TestTextWallpaper.h"

namespace zadaradud::testing {

// A scene whose first object is the text "t".
class LoadedText {
 public:
  using json = nlohmann::json;

  explicit LoadedText(json object, PropertyMap properties = {}, const json& general = json::object(),
                      const std::vector<json>& others = {})
      : files(Objects(std::move(object), others), json::object(), general), wallpaper_(files.folder.path()) {
    wallpaper_.properties = std::move(properties);
    scene = wallpaper_.Parse();
  }

  SceneRuntimeContext* operator->() const { return scene->runtime.get(); }
  std::string name() const { return scene->runtime->nodes->ResolveLayerName("t"); }
  SceneNode& node() const { return *scene->runtime->nodes->FindNode(name()); }
  SceneMaterial* material(std::size_t slot) const { return TextMaterialAt(*node().mesh, slot); }
  float constant(std::size_t slot, const char* key, int at) const { return material(slot)->constants.at(key)[at]; }
  bool set(const char* member, const char* value) {
    return scene->runtime->textStyles->SetNodeTextStyle(name(), member, value);
  }
  std::string get(const char* member) {
    return scene->runtime->textStyles->NodeTextStyle(name(), member).value_or("?");
  }

  bool shaderReadsFields() const { return std::ranges::count(material(kGlyphSlot)->defines, "MSDF") == 1; }
  bool atlasHoldsFields() const {
    return scene->imageSource->ParseHeader(TextAtlasName(name())).format == TextureFormat::Rgba8;
  }

  // One frame, and the layouts that it begins.
  void settle(double seconds = 0.01) {
    scene->runtime->Tick(seconds);
    for (TextLayers& texts = *scene->runtime->texts; texts.TextLayoutInFlight(); texts.WaitForTextLayout())
      texts.PumpTextLayerCache();
  }

  const TextWallpaper files;

 private:
  static json Objects(json text, std::vector<json> others) {
    text.emplace("name", "t");
    text.emplace("text", "Hello");
    others.insert(others.begin(), std::move(text));
    return others;
  }

  TestWallpaper wallpaper_;

 public:
  std::shared_ptr<Scene> scene;
};

}  // namespace zadaradud::testing
