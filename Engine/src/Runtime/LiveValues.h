// Keeps the live values that settings were resolved to, for as long as the scene lives.
#pragma once

#include <functional>
#include <memory>

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;

class LiveValues {
 public:
  explicit LiveValues(SceneRuntimeContext& context) : context_(context) {}

  // The value stays where it is; bindings hold plain pointers to it.
  DynamicValue* Own(std::unique_ptr<DynamicValue> value);

  // Owns the value and calls the listener after every change, and with callNow once at once.
  void RegisterDynamicValueListener(std::unique_ptr<DynamicValue> value,
                                    std::function<void(const DynamicValue&)> listener, bool callNow);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
