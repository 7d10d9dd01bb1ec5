#include "Scene/Parse/Layers/LoadLayerTemplate.h"

#include <nlohmann/json.hpp>
#include <string>
#include <utility>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/LayerAttempt.h"
#include "Scene/Parse/Layers/LinkedPictures.h"
#include "Scene/Parse/Layers/LoadImageEntry.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/SceneSettings.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::Member;

bool ReadAssetObject(const fs::VFS& vfs, std::string_view path, json& object) {
  return !path.empty() && wpscene::FindAssetJson(vfs, path, object) && object.is_object();
}

const json& FirstOf(const json& list) { return list.is_array() && !list.empty() ? list.front() : list; }

// A model without a size of its own is as large as its first picture.
void SizeByPicture(ParseContext& ctx, const json& model, json& object) {
  std::string path;
  json material;
  if (model.contains("width") || !wpscene::ReadText(model, "material", path)) return;
  if (!ReadAssetObject(*ctx.vfs, path, material)) return;
  const json texture = FirstOf(wpscene::ListMember(FirstOf(wpscene::ListMember(material, "passes")), "textures"));
  if (!texture.is_string()) return;
  const ImageHeader& header = TextureHeaderOf(ctx, texture.get<std::string>());
  const auto width = header.imageWidth > 0 ? header.imageWidth : header.textureWidth;
  const auto height = header.imageHeight > 0 ? header.imageHeight : header.textureHeight;
  if (width >= 1 && height >= 1) object["size"] = {width, height};
}

}  // namespace

bool LoadLayerTemplate(const LazyBuildSource& source, std::string_view pathText) {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  const std::string path(pathText);
  json model;
  if (!scene || !scene->runtime || !source.vfs || !ReadAssetObject(*source.vfs, path, model)) return false;
  SceneRuntimeContext& runtime = *scene->runtime;

  const EntryPlan plan{
      .kind = EntryKind::Image, .mode = EntryMode::Build, .name = std::string(kTemplateLayerPrefix) + path};
  json object{{"image", path},       {"name", plan.name},  {"visible", true},
              {"origin", {0, 0, 0}}, {"scale", {1, 1, 1}}, {"angles", {0, 0, 0}}};
  if (IsComposeLayer(object) || Member(model, "passthrough") == true || Member(model, "fullscreen") == true) {
    runtime.runtimeLayers->ReportUnsupportedLayerTemplate(path);
    return false;
  }

  const LazyShaderParseScope scope(source.inputs->layerIndex);
  const LiveValues::OfLayer owner(*runtime.values, {});  // the copies share them
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  SizeByPicture(ctx, model, object);
  LayerAttempt attempt(ctx, plan.name);
  if (!LoadImageEntry(ctx, 0, object, plan, source.inputs->general) || ctx.layers.empty()) {
    ZLOG_ERROR("createLayer: the template of '%s' could not be built", path.c_str());
    return false;
  }
  MakeLinkedPictures(ctx);
  FlushPendingMetalTranslations(*scene);
  const std::shared_ptr<SceneNode>& node = ctx.layers.back().node;
  AddLiveSceneUniformMaterials(*scene, *node);
  runtime.runtimeLayers->RegisterLayerTemplate(path, node, runtime.layers->NodeSize(plan.name));
  attempt.Keep();
  return true;
}

}  // namespace zadaradud
