// Not built yet: what others call already does nothing.
#include "Runtime/Layers/SoundLayers.h"

namespace zadaradud {

bool SoundLayers::HasStream() const { return false; }
void SoundLayers::ForgetLayer(std::string_view) {}
void SoundLayers::SaveLayer(std::string_view, LayerRestorers&) {}

// Not built yet: for the natives of scripts.
bool SoundLayers::HasSoundLayer(std::string_view) const { return {}; }
bool SoundLayers::PauseSoundLayer(std::string_view) { return {}; }
bool SoundLayers::PlaySoundLayer(std::string_view) { return {}; }
bool SoundLayers::SetSoundLayerMember(std::string_view, std::string_view, double) { return {}; }
bool SoundLayers::SetSoundLayerMuted(std::string_view, bool) { return {}; }
bool SoundLayers::SetSoundLayerPlaybackMode(std::string_view, std::string) { return {}; }
bool SoundLayers::SetSoundLayerVolume(std::string_view, float) { return {}; }
std::optional<double> SoundLayers::SoundLayerMember(std::string_view, std::string_view) const { return {}; }
bool SoundLayers::SoundLayerMuted(std::string_view) const { return {}; }
std::optional<std::string> SoundLayers::SoundLayerPlaybackMode(std::string_view) const { return {}; }
bool SoundLayers::SoundLayerPlaying(std::string_view) const { return {}; }
float SoundLayers::SoundLayerVolume(std::string_view) const { return {}; }
bool SoundLayers::StopSoundLayer(std::string_view) { return {}; }

}  // namespace zadaradud
