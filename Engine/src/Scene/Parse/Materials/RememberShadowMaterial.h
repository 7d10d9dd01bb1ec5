#pragma once

#include "Scene/Parse/Materials/LoadMaterial.h"

namespace zadaradud {

// A material that samples the shadow atlas is compiled for a scene with one or without one, and that may change while
// the scene runs. This gives such a material its ShadowMaterialVariants: itself as it was just loaded, and the means to
// load the other version. Other materials stay as they are.
void RememberShadowMaterial(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
                            SceneMaterial& material, const LoadedMaterial& loaded);

}  // namespace zadaradud
