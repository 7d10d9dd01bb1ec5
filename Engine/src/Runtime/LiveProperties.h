// The user properties while the scene runs: their values, and the live values that settings follow.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Project/RuntimeScalarValue.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;

struct ProjectPropertyPreview {
  std::vector<std::string> changed;
  std::vector<std::string> heldAtLoad;  // keep the value that they had at load, until the scene is loaded again
};

class LiveProperties {
 public:
  // The defaults are what later choices are applied over.
  LiveProperties(SceneRuntimeContext& context, PropertyMap values, PropertyMap defaults);

  const PropertyMap& projectProperties() const { return values_; }
  const PropertyMap& defaultProjectProperties() const { return defaults_; }

  // These give the names of the properties that changed, sorted. All live values hold their new values before any
  // script hears of them.
  std::vector<std::string> ApplyProjectProperties(PropertyMap values);
  std::vector<std::string> ApplyProjectPropertyOverride(const PropertyMap& override);
  std::vector<std::string> ResetProjectPropertyOverride();
  ProjectPropertyPreview PreviewProjectPropertyOverride(const PropertyMap& override);

  // For what is read once: a change of the property needs the scene to be loaded again.
  void NoteLoadOnlyProperty(std::string_view name);
  std::vector<std::string> LoadOnlyProperties() const;

  DynamicValue* FindPropertyValue(std::string_view name) const;  // null when the project has no such property
  // What a setting follows: the property, or a placeholder made from the fallback. Null for an empty name.
  DynamicValue* FollowProperty(std::string_view name, const DynamicValue& fallback);
  // True while new values are written: scripts wait until all of them are there.
  bool ApplyingProperties() const { return applying_; }

  // For LayerRegistration.
  void ForgetValue(const DynamicValue* value);  // that is about to go

 private:
  void WriteLiveValues();

  SceneRuntimeContext& context_;
  PropertyMap values_;
  PropertyMap defaults_;
  std::map<std::string, std::optional<RuntimeScalarValue>, std::less<>> loadOnly_;  // as they were at load, if at all
  StringMap<DynamicValue*> liveValues_;
  StringMap<DynamicValue*> followedProperties_;  // not in the project so far
  bool applying_ = false;
};

}  // namespace zadaradud
