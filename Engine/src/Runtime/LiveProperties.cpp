#include "Runtime/LiveProperties.h"

#include <algorithm>
#include <utility>

#include "Project/ProjectProperties.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"

namespace zadaradud {

namespace {

bool SameValue(const RuntimeScalarValue& a, const RuntimeScalarValue& b) {
  if (a.kind != b.kind) return false;
  switch (a.kind) {
    case RuntimeScalarValue::Kind::Bool:
      return a.truth == b.truth;
    case RuntimeScalarValue::Kind::Number:
      return a.number == b.number;
    case RuntimeScalarValue::Kind::Text:
      return a.text == b.text;
  }
  return true;
}

void Assign(const RuntimeScalarValue& from, DynamicValue& to) {
  switch (from.kind) {
    case RuntimeScalarValue::Kind::Bool:
      return to.update(from.truth);
    case RuntimeScalarValue::Kind::Number:
      return to.update(from.number);
    case RuntimeScalarValue::Kind::Text:
      return to.update(from.text);
  }
}

const RuntimeScalarValue* FindValue(const PropertyMap& values, const std::string& name) {
  const auto value = values.find(name);
  return value == values.end() ? nullptr : &value->second;
}

// A listener that throws must not leave the scripts waiting for ever.
class Applying {
 public:
  explicit Applying(bool& flag) : flag_(flag) { flag_ = true; }
  ~Applying() { flag_ = false; }

 private:
  bool& flag_;
};

}  // namespace

LiveProperties::LiveProperties(SceneRuntimeContext& context, PropertyMap values, PropertyMap defaults)
    : context_(context), values_(std::move(values)), defaults_(std::move(defaults)) {
  WriteLiveValues();
}

void LiveProperties::WriteLiveValues() {
  for (const auto& [name, value] : values_) {
    DynamicValue*& live = liveValues_[name];
    if (!live) {
      if (auto followed = followedProperties_.extract(name)) live = followed.mapped();
    }
    if (!live) live = context_.values->Own(std::make_unique<DynamicValue>());
    Assign(value, *live);
  }
}

std::vector<std::string> LiveProperties::ApplyProjectProperties(PropertyMap values) {
  std::vector<std::string> changed;
  PropertyMap changedValues;
  for (const auto& [name, value] : values) {
    const RuntimeScalarValue* before = FindValue(values_, name);
    if (before && SameValue(*before, value)) continue;
    changed.push_back(name);
    changedValues.emplace(name, value);
  }
  std::ranges::sort(changed);

  values_ = std::move(values);
  {
    const Applying guard(applying_);
    WriteLiveValues();
  }
  context_.scripts->TellAll([&](IScriptProgram& script) { script.ApplyProjectProperties(values_, changedValues); });
  return changed;
}

std::vector<std::string> LiveProperties::ApplyProjectPropertyOverride(const PropertyMap& override) {
  return ApplyProjectProperties(MergeProjectProperties(defaults_, override));
}

std::vector<std::string> LiveProperties::ResetProjectPropertyOverride() { return ApplyProjectPropertyOverride({}); }

ProjectPropertyPreview LiveProperties::PreviewProjectPropertyOverride(const PropertyMap& override) {
  PropertyMap requested = MergeProjectProperties(defaults_, override);
  ProjectPropertyPreview preview;
  for (const auto& [name, loaded] : loadOnly_) {
    const RuntimeScalarValue* value = FindValue(requested, name);
    if (value && loaded ? SameValue(*value, *loaded) : !value && !loaded) continue;
    preview.heldAtLoad.push_back(name);
    if (loaded)
      requested[name] = *loaded;
    else
      requested.erase(name);
  }
  preview.changed = ApplyProjectProperties(std::move(requested));
  return preview;
}

void LiveProperties::NoteLoadOnlyProperty(std::string_view name) {
  if (name.empty() || loadOnly_.contains(name)) return;
  std::string key(name);
  const RuntimeScalarValue* value = FindValue(values_, key);
  loadOnly_.emplace(std::move(key), value ? std::optional(*value) : std::nullopt);
}

std::vector<std::string> LiveProperties::LoadOnlyProperties() const {
  std::vector<std::string> names;
  for (const auto& [name, value] : loadOnly_) names.push_back(name);
  return names;
}

DynamicValue* LiveProperties::FindPropertyValue(std::string_view name) const {
  DynamicValue* const* value = Find(liveValues_, name);
  return value ? *value : nullptr;
}

DynamicValue* LiveProperties::FollowProperty(std::string_view name, const DynamicValue& fallback) {
  if (name.empty()) return nullptr;
  if (DynamicValue* value = FindPropertyValue(name)) return value;
  const LiveValues::OfLayer shared(*context_.values, {});  // other layers will follow it too
  DynamicValue*& followed = followedProperties_[std::string(name)];
  if (!followed) followed = context_.values->Own(std::make_unique<DynamicValue>(fallback));
  return followed;
}

void LiveProperties::ForgetValue(const DynamicValue* value) {
  const auto isIt = [value](const auto& property) { return property.second == value; };
  std::erase_if(followedProperties_, isIt);
}

}  // namespace zadaradud
