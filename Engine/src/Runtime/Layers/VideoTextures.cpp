// Not built yet: what others call already does nothing.
#include "Runtime/Layers/VideoTextures.h"

namespace zadaradud {

void VideoTextures::RegisterNodeVideoTexture(std::string, std::string) {}
void VideoTextures::AdvanceClocks(double) {}
void VideoTextures::DispatchVideoEndedEvents() {}
bool VideoTextures::AnyPlays() const { return false; }
void VideoTextures::ForgetLayer(std::string_view) {}
void VideoTextures::SaveLayer(std::string_view, LayerRestorers&) {}

// Not built yet: for the natives of scripts.
bool VideoTextures::NodeHasVideoTexture(std::string_view) const { return {}; }
double VideoTextures::NodeVideoTextureCurrentTime(std::string_view) const { return {}; }
double VideoTextures::NodeVideoTextureDuration(std::string_view) const { return {}; }
bool VideoTextures::NodeVideoTextureIsPlaying(std::string_view) const { return {}; }
bool VideoTextures::NodeVideoTextureLoop(std::string_view) const { return {}; }
float VideoTextures::NodeVideoTextureRate(std::string_view) const { return {}; }
bool VideoTextures::PauseNodeVideoTexture(std::string_view) { return {}; }
bool VideoTextures::PlayNodeVideoTexture(std::string_view) { return {}; }
bool VideoTextures::SetNodeVideoTextureCurrentTime(std::string_view, double) { return {}; }
bool VideoTextures::SetNodeVideoTextureLoop(std::string_view, bool) { return {}; }
bool VideoTextures::SetNodeVideoTextureRate(std::string_view, float) { return {}; }

}  // namespace zadaradud
