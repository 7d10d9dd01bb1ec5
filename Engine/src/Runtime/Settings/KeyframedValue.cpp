#include "Runtime/Settings/KeyframedValue.h"

#include <limits>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingClocks.h"

namespace zadaradud {

KeyframedValue::KeyframedValue(SceneRuntimeContext& context, std::shared_ptr<const NodeVec3Animation> animation,
                               bool vector)
    : context_(context),
      contextToken_(context.livenessToken()),
      animation_(std::move(animation)),
      vector_(vector),
      frame_(std::numeric_limits<double>::quiet_NaN()) {
  FollowClock();
  context_.clocks->RegisterKeyframedValue(*this);
}

KeyframedValue::~KeyframedValue() {
  if (!contextToken_.expired()) context_.clocks->ForgetKeyframedValue(*this);
}

void KeyframedValue::FollowClock() {
  if (animation_->clock->frame == frame_) return;
  frame_ = animation_->clock->frame;
  const Vector3f value = animation_->Value();
  if (vector_)
    update(value);
  else
    update(value.x());
}

}  // namespace zadaradud
