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

}  // namespace zadaradud
