#include "Runtime/Layers/ParticleLayers.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/Layers/TextureAnimations.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

// The empty layer stands for the scene, and one that begins with this character for a setting.
constexpr char kSettingMark = '\x03';

ScalarAnimationPlayback* FindPlayback(const SettingClocks& clocks, std::string_view layer, std::string_view name) {
  if (layer.empty()) return clocks.FindAnimationByName(name);
  return layer[0] == kSettingMark ? clocks.FindSettingAnimation(layer.substr(1))
                                  : clocks.FindScalarAnimation(layer, name);
}

double ControlTimeline(ScalarAnimationPlayback& playback, std::string_view operation, double value) {
  if (operation == "fps") return playback.animation.fps;
  if (operation == "frameCount") return playback.animation.FrameCount();
  if (operation == "rate") return playback.rate;
  if (operation == "isPlaying") return playback.playing;
  if (operation == "frame") return playback.frame;

  if (operation == "setRate")
    playback.rate = value;
  else if (operation == "play")
    playback.Play();
  else if (operation == "pause")
    playback.playing = false;
  else if (operation == "stop")
    playback.Stop();
  else if (operation == "setFrame")
    playback.SetFrame(value);
  else
    return operation == "exists";
  return 1;
}

double ControlSheet(TextureAnimations& sprites, std::string_view key, std::string_view operation, double value) {
  if (operation == "exists") return sprites.NodeTextureAnimation(key).has_value();
  if (operation == "play") return sprites.PlayNodeTextureAnimation(key);
  if (operation == "pause") return sprites.PauseNodeTextureAnimation(key);
  if (operation == "stop") return sprites.StopNodeTextureAnimation(key);
  if (operation == "join") return sprites.JoinNodeTextureAnimation(key);
  if (operation == "isPlaying") return sprites.NodeTextureAnimationPlaying(key);
  if (operation == "rate") return sprites.NodeTextureAnimationRate(key);
  if (operation == "setRate") return sprites.SetNodeTextureAnimationRate(key, value);
  if (operation == "frame") return sprites.NodeTextureAnimationFrame(key);
  if (operation == "setFrame") return sprites.SetNodeTextureFrame(key, value);
  return 0;
}

double ControlVideo(VideoTextures& videos, std::string_view key, std::string_view operation, double value) {
  if (!videos.NodeHasVideoTexture(key)) return operation == "rate" || operation == "loop";
  if (operation == "play") return videos.PlayNodeVideoTexture(key);
  if (operation == "pause") return videos.PauseNodeVideoTexture(key);
  if (operation == "stop") return videos.PauseNodeVideoTexture(key) && videos.SetNodeVideoTextureCurrentTime(key, 0);
  if (operation == "isPlaying") return videos.NodeVideoTextureIsPlaying(key);
  if (operation == "time") return videos.NodeVideoTextureCurrentTime(key);
  if (operation == "setTime") return videos.SetNodeVideoTextureCurrentTime(key, value);
  if (operation == "duration") return videos.NodeVideoTextureDuration(key);
  if (operation == "rate") return videos.NodeVideoTextureRate(key);
  if (operation == "setRate") return videos.SetNodeVideoTextureRate(key, static_cast<float>(value));
  if (operation == "loop") return videos.NodeVideoTextureLoop(key);
  if (operation == "setLoop") return videos.SetNodeVideoTextureLoop(key, value != 0);
  return operation == "exists";
}

JSValue Timeline(NativeCall& c) {
  const std::string_view layer = c.Key(), name = c.Text(1), operation = c.Text(2);
  const double value = c.Number(3);
  ScalarAnimationPlayback* const playback = FindPlayback(*c.scene.clocks, layer, name);
  return c.Answer(playback ? ControlTimeline(*playback, operation, value) : 0);
}

JSValue Sheet(NativeCall& c) {
  return c.Answer(c.HasScene() ? ControlSheet(*c.scene.sprites, c.Key(), c.Text(1), c.Number(2)) : 0);
}

JSValue SheetInfo(NativeCall& c) {
  const std::optional<TextureAnimationInfo> sheet = c.scene.sprites->NodeTextureAnimation(c.Key());
  return sheet ? c.Tuple(sheet->texture, sheet->frameCount, sheet->duration, sheet->fps) : Nothing();
}

SoundLayers& Sounds(NativeCall& c) { return *c.scene.sounds; }

JSValue SoundMember(NativeCall& c) {
  const std::string_view key = c.Key(), member = c.Text(1);
  if (member == "playbackmode") return c.Answer(Sounds(c).SoundLayerPlaybackMode(key));
  return c.Answer(Sounds(c).SoundLayerMember(key, member));
}

JSValue SetSoundMember(NativeCall& c) {
  const std::string_view key = c.Key(), member = c.Text(1);
  if (member == "playbackmode") return c.Answer(Sounds(c).SetSoundLayerPlaybackMode(key, std::string(c.Text(2))));
  return c.Answer(Sounds(c).SetSoundLayerMember(key, member, c.Number(2)));
}

JSValue Particle(NativeCall& c) {
  std::int32_t count = 0;
  if (JS_ToInt32(c.js, &count, c[2]) < 0) return JS_EXCEPTION;
  if (count != 0) c.context.nativesUntilTheClock = 0;
  return c.Answer(c.scene.particles->ParticlePlayback(c.Key(), c.Text(1), count));
}

JSValue ParticleInstance(NativeCall& c) {
  const std::optional<std::vector<double>> values = c.scene.particles->ParticleInstanceValue(c.Key(), c.Text(1));
  return values && values->size() == 1 ? c.Answer(values->front()) : c.Answer(values);
}

JSValue SetParticleInstance(NativeCall& c) {
  return c.Answer(c.scene.particles->SetParticleInstanceValue(c.Key(), c.Text(1), c.Numbers(2)));
}

constexpr Native kNatives[] = {
    {"timeline", Timeline},
    {"sheet", Sheet},
    {"sheetInfo", SheetInfo},
    {"video", [](NativeCall& c) { return c.Answer(ControlVideo(*c.scene.videos, c.Key(), c.Text(1), c.Number(2))); }},

    {"hasSound", [](NativeCall& c) { return c.Answer(Sounds(c).HasSoundLayer(c.Key())); }},
    {"soundPlay", [](NativeCall& c) { return c.Answer(Sounds(c).PlaySoundLayer(c.Key())); }},
    {"soundPause", [](NativeCall& c) { return c.Answer(Sounds(c).PauseSoundLayer(c.Key())); }},
    {"soundStop", [](NativeCall& c) { return c.Answer(Sounds(c).StopSoundLayer(c.Key())); }},
    {"soundPlaying", [](NativeCall& c) { return c.Answer(Sounds(c).SoundLayerPlaying(c.Key())); }},
    {"soundVolume", [](NativeCall& c) { return c.Answer(Sounds(c).SoundLayerVolume(c.Key())); }},
    {"soundSetVolume", [](NativeCall& c) { return Nothing(Sounds(c).SetSoundLayerVolume(c.Key(), c.Float(1))); }},
    {"soundMuted", [](NativeCall& c) { return c.Answer(Sounds(c).SoundLayerMuted(c.Key())); }},
    {"soundSetMuted", [](NativeCall& c) { return Nothing(Sounds(c).SetSoundLayerMuted(c.Key(), c.Flag(1))); }},
    {"soundMember", SoundMember},
    {"setSoundMember", SetSoundMember},

    {"hasParticles", [](NativeCall& c) { return c.Answer(c.scene.particles->HasParticleLayer(c.Key())); }},
    {"particle", Particle},
    {"particleInstance", ParticleInstance},
    {"setParticleInstance", SetParticleInstance},
};

}  // namespace

std::span<const Native> PlaybackNatives() { return kNatives; }

}  // namespace zadaradud
