#include "Scene/Parse/wpscene/WPShapeObject.h"

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

bool WPShapeObject::FromJson(const nlohmann::json& object, const fs::VFS& vfs) {
  if (!object.is_object()) return false;
  FromCommonJson(object);
  ReadPlainString(object, "shape", shape);
  ReadMiscEffects(object, vfs, effects);
  return true;
}

}  // namespace zadaradud::wpscene
