// A live value that keyframes give: a number or a vector. It is assigned in the frames in which their clock has moved,
// so what somebody else wrote stays while they rest.
#pragma once

#include <memory>

#include "Runtime/DynamicValue.h"
#include "Runtime/Settings/NodeVec3Animation.h"

namespace zadaradud {

class SceneRuntimeContext;

class KeyframedValue final : public DynamicValue {
 public:
  // A number is the animation's first component.
  KeyframedValue(SceneRuntimeContext& context, std::shared_ptr<const NodeVec3Animation> animation, bool vector);
  ~KeyframedValue() override;

  void FollowClock();  // for SettingClocks

 private:
  SceneRuntimeContext& context_;
  std::weak_ptr<const void> contextToken_;
  std::shared_ptr<const NodeVec3Animation> animation_;
  bool vector_;
  double frame_;  // of the last assignment
};

}  // namespace zadaradud
