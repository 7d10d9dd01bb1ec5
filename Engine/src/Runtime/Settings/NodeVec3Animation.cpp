#include "Runtime/Settings/NodeVec3Animation.h"

namespace zadaradud {

Vector3f NodeVec3Animation::Value() const {
  const double frame = clock ? clock->frame : 0;
  Vector3f value = offsets;
  for (std::size_t i = 0; i < lanes.size(); ++i) value[i] += lanes[i].EvaluateFrame(frame);
  return value;
}

}  // namespace zadaradud
