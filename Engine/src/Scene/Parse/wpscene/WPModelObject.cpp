#include "Scene/Parse/wpscene/WPModelObject.h"

#include "Scene/Parse/wpscene/PuppetAnimationLayers.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

bool WPModelObject::FromJson(const nlohmann::json& object) {
  if (!object.is_object()) return false;
  FromCommonJson(object);
  ReadPlainString(object, "model", model);
  ReadPlainString(object, "attachment", attachment);
  ReadPlainFlag(object, "perspective", perspective);
  ReadPlainFlag(object, "solid", solid);
  ReadPlainFlag(object, "disablepropagation", disablepropagation);
  ReadPlainFlag(object, "rootmotion", rootmotion);
  ReadPlainFlag(object, "castshadow", castshadow);
  ParsePuppetAnimationLayers(Member(object, "animationlayers"), animationLayers, animationLayerJson);
  return !model.empty();
}

}  // namespace zadaradud::wpscene
