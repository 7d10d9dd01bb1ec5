#pragma once

namespace zadaradud {

struct ParseContext;

// Hangs every layer below its parent, in the order built, or below the scene's root: without a parent, with one that
// two objects claim to be, and for layers that are each other's parents.
void LinkLayers(ParseContext& ctx);

// Layers that name an attachment of their parent's puppet follow its bone.
void AttachLayersToPuppets(ParseContext& ctx);

// The results of effects are drawn where their layers are.
void AlignEffectOutputs(ParseContext& ctx);

}  // namespace zadaradud
