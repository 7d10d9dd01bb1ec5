// Keeps the live values that settings were resolved to: for as long as the scene lives, or the layer that they were
// made for. A listener holds what it writes to, so a destroyed layer is not free until its values are.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "Runtime/DynamicValue.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class LiveValues {
 public:
  using Owner = std::uint64_t;
  static constexpr Owner kScene = 0;
  using Values = std::unordered_set<const DynamicValue*>;

  // Stands around the build of a layer: what is handed over meanwhile is that layer's, or with no name the scene's.
  class OfLayer {
   public:
    OfLayer(LiveValues& values, std::string_view layer);
    ~OfLayer() { values_.owner_ = outer_; }
    OfLayer(const OfLayer&) = delete;
    OfLayer& operator=(const OfLayer&) = delete;

   private:
    LiveValues& values_;
    const Owner outer_;
  };
  Owner owner() const { return owner_; }

  // The value stays where it is; bindings hold plain pointers to it.
  DynamicValue* Own(std::unique_ptr<DynamicValue> value);

  // Owns the value and calls the listener after every change, and with callNow once at once.
  void RegisterDynamicValueListener(std::unique_ptr<DynamicValue> value,
                                    std::function<void(const DynamicValue&)> listener, bool callNow);

  // A destroyed layer's values go in two steps, for the script of one of them may be what destroyed it.
  Owner RetireValuesOf(std::string_view layer);  // kScene for a layer that has none
  void ReleaseRetiredValues(const std::function<void(const Values&)>& aboutToGo);

  // For LayerRegistration. Listeners are trimmed before the values that they listen to.
  std::size_t ListenerCount() const { return listeners_.size(); }
  std::size_t ValueCount() const { return values_.size(); }
  void TrimListeners(std::size_t count);
  void TrimValues(std::size_t count, const std::function<void(const DynamicValue*)>& aboutToGo);

 private:
  template <class T>
  struct Owned {
    T held;
    Owner owner;
  };

  std::vector<Owned<std::unique_ptr<DynamicValue>>> values_;
  std::vector<Owned<DynamicValue::Stop>> listeners_;  // called when a layer's build is undone
  StringMap<Owner> layers_;
  Owner owner_ = kScene, lastOwner_ = kScene;
  std::unordered_set<Owner> retired_;
};

}  // namespace zadaradud
