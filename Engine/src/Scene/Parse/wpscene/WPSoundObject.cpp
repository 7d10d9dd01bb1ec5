#include "Scene/Parse/wpscene/WPSoundObject.h"

#include "Scene/Parse/wpscene/WPMiscObjectBase.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

bool WPSoundObject::FromJson(const nlohmann::json& object) {
  if (!Member(object, "sound").is_array()) return false;
  sounds.clear();
  for (const nlohmann::json& path : ListMember(object, "sound"))
    if (path.is_string() && path != "") sounds.push_back(path);

  ReadPlainString(object, "name", name);
  ReadPlainString(object, "playbackmode", playbackmode);
  ReadPlainNumber(object, "mintime", mintime);
  ReadPlainNumber(object, "maxtime", maxtime);
  ReadPlainFlag(object, "muted", muted);
  ReadPlainFlag(object, "startsilent", startsilent);
  ReadPlainNumber(object, "attenuation", attenuation);
  ReadPlainNumber(object, "mindistance", mindistance);
  ReadPlainFlag(object, "muteineditor", muteineditor);
  ReadPlainFlag(object, "spatialization", spatialization);
  ReadPlainFlag(object, "visible", visible);

  ReadPlainNumber(object, "volume", volume);
  const nlohmann::json& user = Member(Member(object, "volume"), "user");
  if (user.is_string()) volumeUserProperty = user;
  ReadText(user, "name", volumeUserProperty);

  ParseDependencies(object, dependencies);
  AbsorbFieldBindings(object, fieldBindings);
  return true;
}

}  // namespace zadaradud::wpscene
