#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "Scene/Parse/Models/MdlBlocks.h"

namespace zadaradud {

namespace {

using Animation = WPPuppet::Animation;

constexpr std::uint32_t kMostCurveBytes = 0x10000000;

// Reads the animations of a block once. An animation without a name may have a second name or not, which nothing in
// the file tells, so that the block may have to be read both ways.
class AnimationDecoder {
 public:
  AnimationDecoder(MdlCursor cursor, int version, const WPPuppet& puppet, std::size_t meshCount, bool secondNames)
      : cursor_(cursor), version_(version), puppet_(puppet), meshCount_(meshCount), secondNames_(secondNames) {}

  bool Decode(std::uint32_t count) {
    for (std::uint32_t i = 0; i < count; ++i) {
      Animation animation;
      if (!ReadHead(animation) || !ReadTracks(animation) || (version_ >= 2 && !ReadSkeletonCurves(animation)) ||
          (version_ >= 3 && !ReadChannels(animation)) || (version_ >= 4 && !ReadMorphCurves(animation)))
        return false;
      if (version_ >= 5) {
        animation.extraWords = cursor_.Read<std::array<std::int32_t, 6>>();
        animation.hasExtraWords = cursor_.ok();
      }
      if ((version_ >= 6 && !ReadBoneCurves(animation.boneCurves2)) || !ReadClip(animation) || !ReadEvents(animation))
        return false;
      animations.push_back(std::move(animation));
    }
    return true;
  }

  std::size_t position() const { return cursor_.position(); }

  std::vector<Animation> animations;
  std::vector<std::string> notes;
  std::string error;     // why Decode answered false
  bool unnamed = false;  // there is an animation that can be read both ways

 private:
  bool Fail(std::string why) {
    error = std::move(why);
    return false;
  }

  bool ReadHead(Animation& animation) {
    animation.id = cursor_.Read<std::int32_t>();
    animation.headerWord = cursor_.Read<std::int32_t>();
    animation.name = cursor_.Text();
    if (cursor_.ok() && animation.name.empty()) {
      unnamed = true;
      if (secondNames_) animation.name = cursor_.Text();
    }
    const std::string mode = cursor_.Text();
    animation.fps = cursor_.Read<float>();
    animation.frameCount = cursor_.Read<std::int32_t>();
    animation.flags = cursor_.Read<std::int32_t>();
    trackCount_ = cursor_.Read<std::uint32_t>();
    if (!cursor_.ok()) return Fail("MDLA animation header is cut short");
    if (animation.id < 1) return Fail("MDLA animation id is not positive");

    if (mode == "mirror")
      animation.mode = WPPuppet::AnimationMode::Mirror;
    else if (mode == "single")
      animation.mode = WPPuppet::AnimationMode::Single;
    else if (!mode.empty() && mode != "loop")
      notes.push_back("MDLA animation " + std::to_string(animation.id) + " has the unknown mode \"" + mode +
                      "\"; playing it as a loop");
    return true;
  }

  bool ReadTrack(std::size_t index, Animation::BoneTrack& track) {
    constexpr std::uint32_t frameBytes = 36;
    track.index = static_cast<std::uint32_t>(index);
    track.flags = cursor_.Read<std::int32_t>();
    const auto bytes = cursor_.Read<std::uint32_t>();
    if (!cursor_.ok() || bytes % frameBytes != 0 || bytes > cursor_.left()) return false;
    track.frames.resize(bytes / frameBytes);
    for (WPPuppet::BoneFrame& frame : track.frames) {
      frame.position = cursor_.Read<Vector3f>();
      frame.rotation = cursor_.Read<Vector3f>();
      frame.scale = cursor_.Read<Vector3f>();
    }
    return true;
  }

  bool ReadTracks(std::vector<Animation::BoneTrack>& tracks, std::size_t count) {
    tracks.resize(count);
    for (std::size_t i = 0; i < count; ++i)
      if (!ReadTrack(i, tracks[i])) return false;
    return true;
  }

  bool ReadTracks(Animation& animation) {
    constexpr std::uint32_t mostTracks = 131072;
    if (trackCount_ > mostTracks || !cursor_.Fits(trackCount_, 8))
      return Fail("MDLA bone track count " + std::to_string(trackCount_) + " cannot fit");
    return ReadTracks(animation.boneTracks, trackCount_) || Fail("MDLA bone track is malformed");
  }

  bool ReadSkeletonCurves(Animation& animation) {
    const std::size_t targets = puppet_.ikTargets.size(), links = puppet_.boneLinks.size();
    if (!cursor_.Fits(targets + links, 8)) return Fail("MDLA IK target tracks cannot fit");
    if (!ReadTracks(animation.ikTargetTracks, targets)) return Fail("MDLA IK target track is malformed");
    animation.linkCurves.resize(links);
    return std::ranges::all_of(animation.linkCurves, [this](Animation::LinkCurve& curve) {
      curve.flags = cursor_.Read<std::uint32_t>();
      return ReadFloats(curve.values);
    });
  }

  bool ReadFloats(std::vector<float>& values) { return ReadCurve(values) || Fail("MDLA float array is malformed"); }

  bool ReadCurve(std::vector<float>& values) {
    const auto bytes = cursor_.Read<std::uint32_t>();
    return bytes <= kMostCurveBytes && bytes % 4 == 0 && cursor_.Read(values, bytes / 4);
  }

  bool ReadChannels(Animation& animation) {
    const auto channels = cursor_.Read<std::uint32_t>();
    if (!cursor_.ok() || !cursor_.Fits(channels, 8)) return Fail("MDLA texture channel count cannot fit");
    animation.textureChannels.resize(channels);
    for (std::vector<float>& channel : animation.textureChannels) {
      cursor_.Skip(4);
      if (!ReadFloats(channel)) return false;
      std::ranges::replace_if(
          channel, [](float value) { return !std::isfinite(value); }, 0.0f);
    }
    return ReadBoneCurves(animation.boneCurves);
  }

  bool ReadBoneCurves(std::vector<std::vector<float>>& curves) {
    const bool present = cursor_.Read<std::uint8_t>() != 0;
    if (!cursor_.ok()) return Fail("MDLA curve block is cut short");
    if (!present) return true;
    if (!cursor_.Fits(puppet_.bones.size(), 8)) return Fail("MDLA curve count cannot fit");
    curves.resize(puppet_.bones.size());
    return std::ranges::all_of(curves, [this](std::vector<float>& curve) {
      cursor_.Skip(4);
      return ReadCurve(curve) || Fail("MDLA curve array is malformed");
    });
  }

  bool ReadMorphCurves(Animation& animation) {
    const bool present = cursor_.Read<std::uint8_t>() != 0;
    if (!cursor_.ok()) return Fail("MDLA morph channels are cut short");
    if (!present) return true;
    if (!cursor_.Fits(meshCount_, 4)) return Fail("MDLA morph meshes are cut short");
    animation.morphMeshTracks.resize(meshCount_);
    for (Animation::MorphMeshTrack& mesh : animation.morphMeshTracks) {
      mesh.flags = cursor_.Read<std::uint32_t>();
      if (!cursor_.ok()) return Fail("MDLA morph channels are cut short");
      if ((mesh.flags & 1) == 0) continue;
      mesh.value = cursor_.Read<float>();
      const auto tracks = cursor_.Read<std::uint16_t>();
      if (!cursor_.ok() || !std::isfinite(mesh.value) || !cursor_.Fits(tracks, 6))
        return Fail("MDLA morph curve count cannot fit");
      mesh.tracks.resize(tracks);
      for (Animation::MorphTrack& track : mesh.tracks) {
        track.morph = cursor_.Read<std::uint16_t>();
        if (!ReadFloats(track.values)) return false;
        if (animation.frameCount < 0 || track.values.size() != std::size_t{1} + animation.frameCount)
          return Fail("MDLA morph curve does not cover its animation");
      }
    }
    return true;
  }

  bool ReadClip(Animation& animation) {
    if ((animation.flags & 1) == 0) return true;
    Animation::Clip& clip = animation.clip;
    clip.source = cursor_.Read<std::uint16_t>();
    clip.firstFrame = cursor_.Read<std::uint32_t>();
    clip.lastFrame = cursor_.Read<std::uint32_t>();
    clip.startOffset = cursor_.Read<std::int32_t>();
    clip.rootBone = cursor_.Read<std::uint32_t>();
    animation.hasClip = true;
    if (!cursor_.ok()) return Fail("MDLA clip record is cut short");
    if (clip.source >= animations.size())
      return Fail("MDLA clip source " + std::to_string(clip.source) + " is not an earlier animation");

    constexpr std::int32_t anyFrames = 0x400, withinTheAnimation = 0x1F800;
    const auto frames = static_cast<std::uint32_t>(std::max(animation.frameCount, 0));
    if (animation.flags & withinTheAnimation && (animation.flags & anyFrames) == 0 &&
        (clip.firstFrame > frames || clip.lastFrame > frames))
      return Fail("MDLA clip frames lie outside the animation");
    constexpr std::uint32_t none = 0xFFFFFFFF;
    if (clip.rootBone != none && clip.rootBone >= puppet_.bones.size())
      return Fail("MDLA clip root bone " + std::to_string(static_cast<std::int32_t>(clip.rootBone)) + " is not a bone");
    return true;
  }

  bool ReadEvents(Animation& animation) {
    constexpr std::uint32_t mostEvents = 1048576;
    constexpr std::size_t smallestEvent = 5;
    const auto events = cursor_.Read<std::uint32_t>();
    if (!cursor_.ok() || events > mostEvents || !cursor_.Fits(events, smallestEvent))
      return Fail("MDLA event count " + std::to_string(events) + " cannot fit");
    animation.events.resize(events);
    for (Animation::Event& event : animation.events) {
      event.frame = cursor_.Read<std::int32_t>();
      event.name = cursor_.Text();
    }
    return cursor_.ok() || Fail("MDLA animation is cut short");
  }

  MdlCursor cursor_;
  const int version_;
  const WPPuppet& puppet_;
  const std::size_t meshCount_;
  const bool secondNames_;
  std::uint32_t trackCount_ = 0;  // of the animation at hand
};

// Inverse kinematics moves these bones, so that their own tracks would only disturb it.
void MaskIkDrivenTracks(WPPuppet& puppet) {
  std::vector<bool> startsChain(puppet.bones.size());
  for (const WPPuppet::IkChain& chain : puppet.ikChains)
    if (chain.bone < startsChain.size()) startsChain[chain.bone] = true;
  for (Animation& animation : puppet.animations)
    for (std::size_t i = 0; i < std::min(puppet.bones.size(), animation.boneTracks.size()); ++i) {
      std::int32_t& flags = animation.boneTracks[i].flags;
      if (puppet.bones[i].flags & 2 && !startsChain[i]) flags |= flags & 1 ? 1 : 3;
    }
}

}  // namespace

void ReadAnimations(const MdlFile& file, const MdlBlock& block, std::size_t meshCount, WPPuppet& puppet) {
  const auto drop = [&](const std::string& why) { file.Refuse(": %s; the puppet keeps its bind pose", why.c_str()); };
  constexpr int newest = 6;
  constexpr std::uint32_t most = 65536;
  constexpr std::size_t smallestAnimation = 30;
  if (block.version > newest) return drop("MDLA version " + std::to_string(block.version) + " is not supported");
  MdlCursor cursor(file.bytes(), block.start + kMdlBlockHeaderSize, block.end);
  const auto count = cursor.Read<std::uint32_t>();
  if (!cursor.ok() || count > most || !cursor.Fits(count, smallestAnimation))
    return drop("MDLA animation count " + std::to_string(count) + " cannot fit in its block");

  AnimationDecoder first(cursor, block.version, puppet, meshCount, true);
  AnimationDecoder second(cursor, block.version, puppet, meshCount, false);
  AnimationDecoder* best = first.Decode(count) ? &first : nullptr;
  if (first.unnamed && !(best && first.position() == block.end) && second.Decode(count) &&
      (!best || second.position() == block.end))
    best = &second;
  if (!best) return drop(first.error);

  for (const std::string& note : best->notes) file.Note(": %s", note.c_str());
  if (best->position() != block.end) file.Note(": the animations do not end at the MDLA block's declared end");
  puppet.animations = std::move(best->animations);
  MaskIkDrivenTracks(puppet);
}

}  // namespace zadaradud
