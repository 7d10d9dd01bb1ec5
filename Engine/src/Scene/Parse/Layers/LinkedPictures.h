#pragma once

namespace zadaradud {

struct ParseContext;

// Gives the layers whose pictures are read by the materials that the context has loaded a target of their own, where
// they have none yet. One that only stands in for a hidden layer is built for it.
void MakeLinkedPictures(ParseContext& ctx);

}  // namespace zadaradud
