#include "Runtime/Settings/LiveValues.h"

#include <string>
#include <utility>

namespace zadaradud {

LiveValues::OfLayer::OfLayer(LiveValues& values, std::string_view layer)
    : values_(values), outer_(std::exchange(values.owner_, kScene)) {
  if (!layer.empty()) values.owner_ = values.layers_.try_emplace(std::string(layer), ++values.lastOwner_).first->second;
}

DynamicValue* LiveValues::Own(std::unique_ptr<DynamicValue> value) {
  if (!value) return nullptr;
  values_.push_back({std::move(value), owner_});
  return values_.back().held.get();
}

void LiveValues::RegisterDynamicValueListener(std::unique_ptr<DynamicValue> value,
                                              std::function<void(const DynamicValue&)> listener, bool callNow) {
  if (!value || !listener) return;
  if (callNow) listener(*value);
  listeners_.push_back({Own(std::move(value))->listen(std::move(listener)), owner_});
}

LiveValues::Owner LiveValues::RetireValuesOf(std::string_view layer) {
  const auto entry = layers_.extract(std::string(layer));
  return entry ? *retired_.insert(entry.mapped()).first : kScene;
}

void LiveValues::ReleaseRetiredValues(const std::function<void(const Values&)>& aboutToGo) {
  if (retired_.empty()) return;
  const auto isRetired = [this](const auto& owned) { return retired_.contains(owned.owner); };
  Values gone;
  for (const auto& value : values_)
    if (isRetired(value)) gone.insert(value.held.get());
  aboutToGo(gone);
  std::erase_if(listeners_, isRetired);
  std::erase_if(values_, isRetired);
  retired_.clear();
}

void LiveValues::TrimListeners(std::size_t count) {
  for (; listeners_.size() > count; listeners_.pop_back())
    if (listeners_.back().held) listeners_.back().held();
}

void LiveValues::TrimValues(std::size_t count, const std::function<void(const DynamicValue*)>& aboutToGo) {
  for (; values_.size() > count; values_.pop_back()) aboutToGo(values_.back().held.get());
}

}  // namespace zadaradud
