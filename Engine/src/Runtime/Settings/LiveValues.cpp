#include "Runtime/Settings/LiveValues.h"

#include <utility>

namespace zadaradud {

DynamicValue* LiveValues::Own(std::unique_ptr<DynamicValue> value) {
  if (!value) return nullptr;
  return values_.emplace_back(std::move(value)).get();
}

void LiveValues::RegisterDynamicValueListener(std::unique_ptr<DynamicValue> value,
                                              std::function<void(const DynamicValue&)> listener, bool callNow) {
  if (!value || !listener) return;
  if (callNow) listener(*value);
  listeners_.push_back(Own(std::move(value))->listen(std::move(listener)));
}

void LiveValues::TrimListeners(std::size_t count) {
  for (; listeners_.size() > count; listeners_.pop_back())
    if (listeners_.back()) listeners_.back()();
}

void LiveValues::TrimValues(std::size_t count, const std::function<void(const DynamicValue*)>& aboutToGo) {
  for (; values_.size() > count; values_.pop_back()) aboutToGo(values_.back().get());
}

}  // namespace zadaradud
