// Not built yet: what others call already does nothing.
#include "Runtime/Layers/VideoTextures.h"

namespace zadaradud {

void VideoTextures::RegisterNodeVideoTexture(std::string, std::string) {}
void VideoTextures::AdvanceClocks(double) {}
void VideoTextures::DispatchVideoEndedEvents() {}
bool VideoTextures::AnyPlays() const { return false; }
void VideoTextures::ForgetLayer(std::string_view) {}
void VideoTextures::SaveLayer(std::string_view, LayerRestorers&) {}

}  // namespace zadaradud
