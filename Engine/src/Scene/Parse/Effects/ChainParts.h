// What the chains of effects of pictures and of texts have in common.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "Scene/Parse/Effects/BuildEffect.h"

namespace zadaradud {

class Scene;

// Names the chain's camera and targets. Several objects of a document may claim the same id.
std::string ChainKey(const Scene& scene, std::int32_t id, std::size_t objectIndex);

// Keeps the place of an effect that couldn't be built, for scripts that count or name the layer's effects.
void RegisterEffectPlaceholder(ParseContext& ctx, std::string_view layer, const wpscene::WPImageEffect& effect);

// Shows the layer as it is while scripts hide all of its effects. Tinted, it gives the picture the layer's colour and
// opacity, also after effects that leave them out.
void AddClosingEffect(ParseContext& ctx, const EffectOwner& owner, std::size_t position, bool tinted);

// Gives the scene what takes the opacity out of colours that were blended over nothing: see Scene/Divider.h.
void AddDivider(ParseContext& ctx);

}  // namespace zadaradud
