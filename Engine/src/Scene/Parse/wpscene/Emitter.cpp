#include "Scene/Parse/wpscene/Emitter.h"

#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {

void Emitter::FromJson(const nlohmann::json& json) {
  GetJsonValue(json, "name", name);
  if (name == "layerimage") {
    speedmin = 0.1f;
    speedmax = 0.2f;
    flags = 1 << 16;
  }
  GetJsonValue(json, "id", id);
  GetJsonValue(json, "flags", flags);
  GetJsonValue(json, "rate", rate);
  GetJsonValue(json, "instantaneous", instantaneous);
  GetJsonValue(json, "speedmin", speedmin);
  GetJsonValue(json, "speedmax", speedmax);
  GetJsonValue(json, "offsetmin", offsetmin);
  GetJsonValue(json, "offsetmax", offsetmax);
  GetJsonValue(json, "directions", directions);
  GetJsonValue(json, "origin", origin);
  GetJsonValue(json, "distancemin", distancemin);
  GetJsonValue(json, "distancemax", distancemax);
  GetJsonValue(json, "cone", cone);
  GetJsonValue(json, "sign", sign);
  for (std::int32_t& component : sign) component = (component > 0) - (component < 0);

  GetJsonValue(json, "controlpoint", controlpoint);
  if (controlpoint > 7) ZLOG_ERROR("emitter names control point %d; using 7", controlpoint);
  if (controlpoint < 0 || controlpoint > 7) controlpoint = 7;

  GetJsonValue(json, "delay", delay);
  GetJsonValue(json, "duration", duration);
  GetJsonValue(json, "minperiodicduration", minperiodicduration);
  GetJsonValue(json, "maxperiodicduration", maxperiodicduration);
  GetJsonValue(json, "minperiodicdelay", minperiodicdelay);
  GetJsonValue(json, "maxperiodicdelay", maxperiodicdelay);
  GetJsonValue(json, "maxtoemitperperiod", maxtoemitperperiod);
  GetJsonValue(json, "audioprocessingmode", audioprocessingmode);
  GetJsonValue(json, "audioprocessingbounds", audioprocessingbounds);
  GetJsonValue(json, "audioprocessingexponent", audioprocessingexponent);
  GetJsonValue(json, "audioprocessingfrequencystart", audioprocessingfrequencystart);
  GetJsonValue(json, "audioprocessingfrequencyend", audioprocessingfrequencyend);
}

}  // namespace zadaradud::wpscene
