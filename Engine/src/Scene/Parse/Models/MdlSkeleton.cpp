#include <algorithm>
#include <cstdint>

#include "Scene/Parse/Models/MdlBlocks.h"
#include "Scene/Parse/Models/ParseBoneSimulation.h"

namespace zadaradud {

namespace {

constexpr std::size_t kMatrixBytes = 64;

class SkeletonReader {
 public:
  SkeletonReader(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet)
      : file_(file),
        block_(block),
        puppet_(puppet),
        cursor_(file.bytes(), block.start + kMdlBlockHeaderSize, block.end != 0 ? block.end : file.size()) {}

  bool Read(std::size_t& end) {
    if (!ReadBones()) return false;
    const std::size_t bonesEnd = cursor_.position();
    const Tail tail = block_.version >= 2 && cursor_.left() != 0 ? ReadTail() : Tail::Whole;
    if (tail == Tail::Refused) return false;
    if (tail == Tail::Malformed) file_.Note(": the skeleton tail is malformed; the rest of it is ignored");
    if (tail == Tail::Whole && block_.end != 0 && cursor_.position() != block_.end)
      file_.Note(": the skeleton body ended at %llu, its declared end is %llu",
                 static_cast<unsigned long long>(cursor_.position()), static_cast<unsigned long long>(block_.end));
    end = block_.end != 0 ? block_.end : tail == Tail::Whole ? cursor_.position() : bonesEnd;
    return true;
  }

 private:
  enum class Tail { Whole, Malformed, Refused };

  bool ReadBones() {
    constexpr std::size_t smallestBone = 78;
    const auto count = cursor_.Read<std::uint16_t>();
    cursor_.Skip(2);
    if (!cursor_.ok() || !cursor_.Fits(count, smallestBone))
      return file_.Refuse(": the skeleton declares %u bones that cannot fit", unsigned{count});
    puppet_.bones.reserve(count);
    for (unsigned i = 0; i < count; ++i)
      if (!ReadBone(i)) return false;
    return true;
  }

  bool ReadBone(unsigned index) {
    const auto cutShort = [&] { return file_.Refuse(" is not complete: bone %u is cut short", index); };
    WPPuppet::Bone& bone = puppet_.bones.emplace_back();
    bone.name = cursor_.Text();
    bone.flags = cursor_.Read<std::uint32_t>();
    const auto parent = cursor_.Read<std::uint32_t>();
    const auto matrixBytes = cursor_.Read<std::uint32_t>();
    if (!cursor_.ok()) return cutShort();
    if (matrixBytes != kMatrixBytes) return file_.Refuse(": bone %u has a matrix of %u bytes", index, matrixBytes);
    if (!cursor_.ReadMatrix(bone.bindMatrix))
      return cursor_.ok() ? file_.Refuse(": bone %u has a bind matrix that is not finite", index) : cutShort();
    ParseBoneSimulation(cursor_.Text(), bone.simulation);
    if (!cursor_.ok()) return cutShort();

    constexpr std::uint32_t root = 0xFFFFFFFF;
    if (parent < index)
      bone.parent = static_cast<std::int32_t>(parent);
    else if (parent != root)
      file_.Note(": bone %u names parent %u that is not before it; treated as a root", index, parent);
    return true;
  }

  // Files of some versions leave out any number of the last sections.
  Tail ReadTail() {
    if (AtNextBlock()) return Tail::Whole;
    WPPuppet read;
    if (!ReadIkTargets(read.ikTargets)) return Tail::Malformed;
    if (!ReadReferencePose(read.ikTargets)) return Tail::Refused;
    if (!ReadBoneLinks(read.boneLinks) || !ReadNeighbours(read) || !ReadIkChains(read)) return Tail::Malformed;
    puppet_.ikTargets = std::move(read.ikTargets);
    puppet_.boneLinks = std::move(read.boneLinks);
    puppet_.neighbourWeights = std::move(read.neighbourWeights);
    puppet_.boneNeighbours = std::move(read.boneNeighbours);
    puppet_.ikChains = std::move(read.ikChains);

    for (const auto section :
         {&SkeletonReader::ReadHitBoxes, &SkeletonReader::ReadBoneRemap, &SkeletonReader::SkipBoneWords}) {
      if (cursor_.left() == 0 || AtNextBlock()) return Tail::Whole;
      if (!(this->*section)()) return Tail::Malformed;
    }
    return Tail::Whole;
  }

  // A skeleton that doesn't say where it ends goes on until another block begins.
  bool AtNextBlock() const {
    if (block_.end != 0 || cursor_.left() < kMdlStampSize) return false;
    const auto* const letters = reinterpret_cast<const char*>(file_.bytes().data() + cursor_.position());
    const auto isLetter = [](char letter) { return letter >= 'A' && letter <= 'Z'; };
    int version = 0;
    return letters[0] == 'M' && letters[1] == 'D' && isLetter(letters[2]) && isLetter(letters[3]) &&
           LookAtStamp(file_.bytes(), cursor_.position(), {letters, 4}, version) == MdlStamp::Readable;
  }

  // How many entries a section has: none when the block ends before it.
  template <typename Count>
  std::uint32_t ReadCount() {
    return cursor_.left() == 0 ? 0 : cursor_.Read<Count>();
  }

  bool ReadIkTargets(std::vector<WPPuppet::IkTarget>& targets) {
    constexpr std::size_t smallestTarget = 73;
    const std::uint32_t count = cursor_.left() == 1 ? 0 : ReadCount<std::uint16_t>();
    if (!cursor_.ok() || !cursor_.Fits(count, smallestTarget)) return false;
    targets.resize(count);
    for (WPPuppet::IkTarget& target : targets) {
      target.name = cursor_.Text();
      target.bone = cursor_.Read<std::uint32_t>();
      target.flags = cursor_.Read<std::uint32_t>();
      if (!cursor_.ReadMatrix(target.matrix)) return false;
      if (!IsBone(target.bone))
        file_.Note(": IK target \"%s\" names bone %u of %zu", target.name.c_str(), target.bone, puppet_.bones.size());
    }
    return true;
  }

  bool ReadReferencePose(std::vector<WPPuppet::IkTarget>& targets) {
    if (cursor_.left() == 0 || cursor_.Read<std::uint8_t>() == 0) return true;
    if (!cursor_.Fits(puppet_.bones.size() + targets.size(), kMatrixBytes))
      return file_.Refuse(" is not complete: the reference pose is cut short");
    const auto read = [this](auto& posed) { return posed.hasReference = cursor_.ReadMatrix(posed.referenceMatrix); };
    return (std::ranges::all_of(puppet_.bones, read) && std::ranges::all_of(targets, read)) ||
           file_.Refuse(": a reference matrix is not finite");
  }

  bool ReadBoneLinks(std::vector<WPPuppet::BoneLink>& links) {
    constexpr std::size_t smallestLink = 12;
    const std::uint32_t count = ReadCount<std::uint32_t>();
    if (!cursor_.ok() || !cursor_.Fits(count, smallestLink)) return false;
    links.resize(count);
    for (WPPuppet::BoneLink& link : links) {
      link.bone = cursor_.Read<std::uint32_t>();
      link.linkId = cursor_.Read<std::uint32_t>();
      link.sourceBone = cursor_.Read<std::uint32_t>();
      if (block_.version >= 4) link.flags = cursor_.Read<std::uint32_t>();
      if ((link.flags & 2) == 0) continue;
      constexpr float smallestScale = 1.1920929e-7f;  // it divides
      link.extraWord = cursor_.Read<std::uint32_t>();
      link.extraScale = std::max(smallestScale, cursor_.Read<float>());
    }
    return cursor_.ok();
  }

  bool ReadNeighbours(WPPuppet& out) {
    static_assert(sizeof(WPPuppet::BoneNeighbour) == 16);
    const std::uint32_t count = ReadCount<std::uint16_t>();
    if (!cursor_.ok() || !cursor_.Read(out.neighbourWeights, count)) return false;
    out.boneNeighbours.resize(count);
    return std::ranges::all_of(out.boneNeighbours,
                               [this](auto& list) { return cursor_.Read(list, cursor_.Read<std::uint16_t>()); });
  }

  bool ReadIkChains(WPPuppet& out) {
    constexpr std::size_t smallestChain = 10, smallestSegment = 6, smallestLink = 18;
    const std::uint32_t count = ReadCount<std::uint16_t>();
    if (!cursor_.ok() || !cursor_.Fits(count, smallestChain)) return false;
    out.ikChains.resize(count);
    for (WPPuppet::IkChain& chain : out.ikChains) {
      chain.bone = cursor_.Read<std::uint32_t>();
      if (!cursor_.Read(chain.targets, cursor_.Read<std::uint32_t>())) return false;
      const auto isTarget = [&](std::uint32_t target) { return target < out.ikTargets.size(); };
      if (!IsBone(chain.bone) || !std::ranges::all_of(chain.targets, isTarget)) return false;

      const auto segments = cursor_.Read<std::uint16_t>();
      if (!cursor_.Fits(segments, smallestSegment)) return false;
      chain.segments.resize(segments);
      for (WPPuppet::IkChainSegment& segment : chain.segments) {
        segment.bone = cursor_.Read<std::uint32_t>();
        const auto links = cursor_.Read<std::uint16_t>();
        if (!IsBone(segment.bone) || !cursor_.Fits(links, smallestLink)) return false;
        segment.links.resize(links);
        for (WPPuppet::IkChainLink& link : segment.links) {
          link.values = cursor_.Read<std::array<std::uint32_t, 4>>();
          if (!cursor_.Read(link.bones, cursor_.Read<std::uint16_t>())) return false;
          if (!std::ranges::all_of(link.bones, [this](std::uint32_t bone) { return IsBone(bone); })) return false;
        }
      }
    }
    return cursor_.ok();
  }

  bool ReadHitBoxes() {
    constexpr std::size_t hitBoxBytes = 76;
    if (cursor_.Read<std::uint8_t>() == 0) return true;
    if (!cursor_.Fits(puppet_.bones.size(), hitBoxBytes)) return false;
    for (WPPuppet::Bone& bone : puppet_.bones) {
      bone.hitBoxSize = cursor_.Read<Vector3f>();
      bone.hitBoxMatrix = cursor_.Read<Matrix4f>();
      bone.hasHitBox = true;
    }
    return true;
  }

  bool ReadBoneRemap() {
    if (cursor_.Read<std::uint8_t>() == 0) return true;
    const std::size_t bones = puppet_.bones.size();
    if (!cursor_.Read(puppet_.boneRemap, bones)) return false;
    for (std::uint32_t& bone : puppet_.boneRemap) bone = std::min(bone, static_cast<std::uint32_t>(bones - 1));
    return true;
  }

  bool SkipBoneWords() {
    return block_.version == 2 || cursor_.Read<std::uint8_t>() == 0 || cursor_.Skip(puppet_.bones.size() * 4);
  }

  bool IsBone(std::uint32_t index) const { return index < puppet_.bones.size(); }

  const MdlFile& file_;
  const MdlBlock& block_;
  WPPuppet& puppet_;
  MdlCursor cursor_;
};

}  // namespace

bool ReadSkeleton(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet, std::size_t& end) {
  return SkeletonReader(file, block, puppet).Read(end);
}

}  // namespace zadaradud
