#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

OwnTextWrite::OwnTextWrite(SceneRuntimeContext& context, const DynamicValue& value)
    : context_(context), value_(value), outer_(context.texts->ownTextWriteTop_) {
  context_.texts->ownTextWriteTop_ = this;
}

OwnTextWrite::~OwnTextWrite() { context_.texts->ownTextWriteTop_ = outer_; }

}  // namespace zadaradud
