#include "Scene/Parse/wpscene/WPCameraObject.h"

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

bool WPCameraObject::FromJson(const nlohmann::json& object) {
  if (!object.is_object()) return false;
  FromCommonJson(object);
  ReadPlainString(object, "path", path);
  ReadPlainString(object, "queuemode", queuemode);
  ReadScalarSetting(object, "fov", fov, fovSetting);
  ReadScalarSetting(object, "zoom", zoom, zoomSetting);
  ReadPlainFlag(object, "solid", solid);
  ReadPlainFlag(object, "disablepropagation", disablepropagation);
  return true;
}

}  // namespace zadaradud::wpscene
