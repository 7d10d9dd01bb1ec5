// Keeps the live values that settings were resolved to, for as long as the scene lives.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "Runtime/DynamicValue.h"

namespace zadaradud {

class SceneRuntimeContext;

class LiveValues {
 public:
  // The value stays where it is; bindings hold plain pointers to it.
  DynamicValue* Own(std::unique_ptr<DynamicValue> value);

  // Owns the value and calls the listener after every change, and with callNow once at once.
  void RegisterDynamicValueListener(std::unique_ptr<DynamicValue> value,
                                    std::function<void(const DynamicValue&)> listener, bool callNow);

  // For LayerRegistration. Listeners are trimmed before the values that they listen to.
  std::size_t ListenerCount() const { return listeners_.size(); }
  std::size_t ValueCount() const { return values_.size(); }
  void TrimListeners(std::size_t count);
  void TrimValues(std::size_t count, const std::function<void(const DynamicValue*)>& aboutToGo);

 private:
  std::vector<std::unique_ptr<DynamicValue>> values_;
  // Called when a layer's build is undone; at the end the listeners go with the values.
  std::vector<DynamicValue::Stop> listeners_;
};

}  // namespace zadaradud
