#include "Scene/Parse/Materials/ShadowParseInputs.h"

#include "Scene/Parse/LazyParseInputs.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/ParseContext.h"

namespace zadaradud {

std::shared_ptr<LazyParseInputs> ShadowParseInputs(ParseContext& ctx) {
  if (!ctx.shadowInputs) {
    ctx.shadowInputs = std::make_shared<LazyParseInputs>(LazyParseInputs{.globalShaderValues = ctx.globalShaderValues,
                                                                         .layerIndex = LayerIndexOfThisBuild(),
                                                                         .orthographic = ctx.orthographic,
                                                                         .multisampledModels = ctx.multisampledModels});
  }
  return ctx.shadowInputs;
}

}  // namespace zadaradud
