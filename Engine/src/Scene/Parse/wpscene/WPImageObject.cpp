#include "Scene/Parse/wpscene/WPImageObject.h"

#include "Scene/BehindTarget.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/PuppetAnimationLayers.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

// The members of the object itself, without the files that it names.
void ReadObject(const json& object, WPImageObject& image) {
  image.FromCommonJson(object);
  ReadScalarSetting(object, "alpha", image.alpha, image.alphaSetting);
  image.alphaDriven = HasAnyOf(image.alphaSetting, {"user", "script", "animation"});
  ReadPlainNumber(object, "brightness", image.brightness);
  ReadPlainVec(object, "color", image.color);
  ReadNumberSetting(object, "colorBlendMode", image.colorBlendMode);
  ReadPlainString(object, "alignment", image.alignment);
  ReadPlainString(object, "attachment", image.attachment);
  ReadPlainFlag(object, "copybackground", image.copybackground);
  ReadPlainFlag(object, "clampuvs", image.clampuvs);
  ReadPlainFlag(object, "perspective", image.perspective);
  ReadPlainFlag(object, "ledsource", image.ledsource);
  ReadPlainFlag(object, "castshadow", image.castshadow);
  ReadPlainFlag(object, "solid", image.solid);
  ReadPlainFlag(object, "disablepropagation", image.disablepropagation);
}

void ReadModel(const json& model, const json& object, WPImageObject& image) {
  ReadPlainFlag(model, "fullscreen", image.fullscreen);
  ReadPlainFlag(model, "autosize", image.autosize);
  ReadPlainFlag(model, "projectlayer", image.projectlayer);
  ReadPlainFlag(model, "solidlayer", image.solidlayer);
  ReadPlainFlag(model, "nopadding", image.nopadding);
  ReadPlainFlag(model, "instanced", image.instanced);
  ReadPlainFlag(model, "passthrough", image.modelPassthrough);
  image.passthrough = image.modelPassthrough;
  ReadPlainFlag(Member(object, "config"), "passthrough", image.passthrough);
  ReadPlainString(model, "puppet", image.puppet);
  image.hasPuppet = !image.puppet.empty();
  ReadPlainVec(model, "cropoffset", image.cropoffset);
}

void ReadSize(const json& model, const json& object, WPImageObject& image) {
  if (image.fullscreen) {
    image.parallaxDepth = {0, 0};
  } else if (object.contains("size")) {
    ReadPlainVec(object, "size", image.size);
  } else if (model.contains("width")) {
    std::int32_t width = 0, height = 0;
    ReadNumberSetting(model, "width", width);
    ReadNumberSetting(model, "height", height);
    image.size = {static_cast<float>(width), static_cast<float>(height)};
  } else {
    image.size = {2 * image.origin[0], 2 * image.origin[1]};
  }
}

// What the object changes about its material. A colour that tinted the white stand-in must not tint the picture that
// the system puts there.
void ApplyInstance(WPImageObject& image) {
  WPMaterialPass& over = image.materialChanges;
  if (!image.material.textures.empty()) image.filePicture = image.material.textures.front();
  if (!over.FromJson(image.instance)) return;
  image.material.MergePass(over);
  for (std::size_t slot = 0; slot < over.usertextures.size() && slot < image.material.textures.size(); ++slot) {
    if (image.material.textures[slot] != "util/white" || !IsSystemUserTexture(over.usertextures[slot])) continue;
    image.color = {1, 1, 1};
    image.systemTextureOnWhite = true;
    image.fieldBindings.erase("color");
  }
}

}  // namespace

bool WPImageObject::FromJson(const json& object, const fs::VFS& vfs) {
  if (!object.is_object()) return false;
  if (!ReadPlainString(object, "image", image) || image.empty()) {
    ZLOG_ERROR("image object has no image");
    return false;
  }
  ReadObject(object, *this);

  json model;
  if (!ReadAssetJson(vfs, image, model) || !model.is_object()) {
    ZLOG_ERROR("cannot load model file %s", image.c_str());
    return false;
  }
  std::string materialPath;
  if (!ReadPlainString(model, "material", materialPath) || materialPath.empty()) {
    ZLOG_ERROR("model %s has no material", image.c_str());
    return false;
  }
  ReadModel(model, object, *this);
  ReadSize(model, object, *this);

  json document;
  if (!ReadAssetJson(vfs, materialPath, document)) {
    ZLOG_ERROR("cannot load material file %s", materialPath.c_str());
    return false;
  }
  if (!material.FromJson(document)) ZLOG_ERROR("material %s is not valid", materialPath.c_str());
  ApplyInstance(*this);
  // It shows what lies behind it, from where it lies. Moved, that would be seen twice.
  if (material.shader == "passthrough" || (modelPassthrough && material.shader == kBehindShader))
    parallaxDepth = {0, 0};

  ParsePuppetAnimationLayers(Member(object, "animationlayers"), animationLayers, animationLayerJson);
  ReadMiscEffects(object, vfs, effects);
  return true;
}

}  // namespace zadaradud::wpscene
