#include "Scene/Parse/wpscene/WPLightObject.h"

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

bool WPLightObject::FromJson(const nlohmann::json& object) {
  if (!object.is_object()) return false;
  FromCommonJson(object);
  ReadPlainString(object, "light", light);
  ReadTolerantVec3Setting(object, "color", color, colorSetting);
  ReadScalarSetting(object, "radius", radius, radiusSetting);
  ReadScalarSetting(object, "intensity", intensity, intensitySetting);
  ReadScalarSetting(object, "exponent", exponent, exponentSetting);
  ReadPlainNumber(object, "innercone", innercone);
  ReadPlainNumber(object, "outercone", outercone);
  ReadPlainVec(object, "controlpoint", controlpoint);

  ReadPlainFlag(object, "castshadow", castshadow);
  ReadPlainNumber(object, "cascadedistance0", cascadedistance0);
  ReadPlainNumber(object, "cascadedistance1", cascadedistance1);
  ReadPlainNumber(object, "cascadedistance2", cascadedistance2);
  ReadPlainNumber(object, "lightsourcesize", lightsourcesize);

  ReadPlainFlag(object, "usecookie", usecookie);
  ReadPlainString(object, "cookie", cookie);
  if (cookie.empty()) cookie = "cookie/flashlight1";

  ReadPlainFlag(object, "castvolumetrics", castvolumetrics);
  ReadPlainNumber(object, "density", density);
  ReadPlainNumber(object, "volumetricsexponent", volumetricsexponent);
  return true;
}

}  // namespace zadaradud::wpscene
