#include "Scene/Parse/Models/WPMdlParser.h"

#include <utility>

#include "Scene/Parse/Models/MdlBlocks.h"
#include "Scene/Parse/Models/MdlMesh.h"
#include "Scene/Parse/Models/MorphImages.h"

namespace zadaradud {

namespace {

constexpr std::size_t kFileHeaderSize = 21;

std::size_t SmallestMesh(int version) {
  return version <= 14 ? 13 : version <= 16 ? 17 : version <= 20 ? 41 : version == 21 ? 43 : 47;
}

bool ReadMeshes(const MdlFile& file, WPMdl& model, std::size_t& position) {
  int version = 0;
  if (LookAtStamp(file.bytes(), 0, "MDLV", version) != MdlStamp::Readable)
    return file.Refuse(" is not an MDL file (bad MDLV stamp)");
  if (version < 13 || version > 23) return file.Refuse(" has the unsupported MDL version %d", version);
  if (file.size() < kFileHeaderSize) return file.Refuse(" is not complete: the header is cut short");

  MdlCursor cursor = file.From(kMdlStampSize);
  const auto format = cursor.Read<std::int32_t>();
  cursor.Skip(4);
  const auto count = cursor.Read<std::uint32_t>();
  constexpr std::uint32_t most = 4096;
  if (count < 1 || count > most || !cursor.Fits(count, SmallestMesh(version)))
    return file.Refuse(" declares %u meshes, which its %llu bytes cannot hold", count,
                       static_cast<unsigned long long>(file.size()));

  model.version = model.mdlvVersion = version;
  model.headerFormat = format == 9 ? 0 : format;
  if (format == 9 && version >= 15) file.Note(": header flag value 9 is not meaningful from version 15; using 0");
  model.meshCount = static_cast<std::int32_t>(count);
  model.meshes.resize(count);
  for (WPMdl::Mesh& mesh : model.meshes)
    if (!ReadMdlMesh(file, cursor, version, static_cast<std::uint32_t>(format), mesh)) return false;
  position = cursor.position();
  return true;
}

// The blocks after the meshes, which are looked for in one order: what comes earlier in a file is not found.
class BlockSearch {
 public:
  BlockSearch(const MdlFile& file, std::size_t position, WPMdl& model)
      : file_(file), position_(position), model_(model) {}

  // False refuses the model.
  bool ReadAll() {
    model_.mdlsVersion = model_.mdlaVersion = model_.mdleVersion = model_.mdmpVersion = 0;
    MdlBlock block;
    const MdlStamp skeleton = Find("MDLS", block);
    if (skeleton == MdlStamp::Absent) {
      file_.Note(": MDL version %d, %u meshes, no skeleton", model_.version, static_cast<unsigned>(model_.meshCount));
      return true;
    }
    if (skeleton == MdlStamp::Unreadable) return file_.Refuse(": the MDLS stamp is not readable");
    model_.puppet = std::make_shared<WPPuppet>();
    if (!ReadSkeletonBlock(block) || !ReadAttachmentBlock()) return false;
    // Damage to one of these leaves the model without it and those after it.
    if (ReadAnimationBlock() && ReadMorphBlock()) ReadExtraMatrixBlock();
    NoteTrailingByte();
    return true;
  }

 private:
  // Moves to the stamp and reads the end when the block is there.
  MdlStamp Find(std::string_view letters, MdlBlock& block) {
    std::size_t start = position_;
    while (start < file_.size() && file_.bytes()[start] == std::byte{0}) ++start;
    const MdlStamp stamp = LookAtStamp(file_.bytes(), start, letters, block.version);
    if (stamp != MdlStamp::Readable) return stamp;
    position_ = block.start = start;
    block.end = file_.From(start + kMdlStampSize).Read<std::uint32_t>();
    return stamp;
  }

  bool EndIsSound(const MdlBlock& block) const {
    return block.end > block.start + kMdlBlockHeaderSize && block.end <= file_.size();
  }

  bool ReadSkeletonBlock(const MdlBlock& block) {
    if (block.version < 1 || block.version > 4)
      return file_.Refuse(" has an MDLS block of the unsupported version %d", block.version);
    const bool hasEnd = block.start + kMdlBlockHeaderSize <= file_.size();
    if (!hasEnd || (block.end != 0 && !EndIsSound(block)))
      return file_.Refuse(": the MDLS block has an invalid end offset");
    model_.mdlsVersion = block.version;
    return ReadSkeleton(file_, block, *model_.puppet, position_);
  }

  bool ReadAttachmentBlock() {
    MdlBlock block;
    const MdlStamp stamp = Find("MDAT", block);
    if (stamp == MdlStamp::Absent) return true;
    if (stamp == MdlStamp::Unreadable) return file_.Refuse(": the MDAT stamp is not readable");
    if (block.version != 1) return file_.Refuse(" has an MDAT block of the unsupported version %d", block.version);
    if (!EndIsSound(block)) return file_.Refuse(": the MDAT block has an invalid end offset");
    position_ = block.end;
    return ReadAttachments(file_, block, *model_.puppet);
  }

  // False ends the search.
  bool ReadAnimationBlock() {
    MdlBlock block;
    const MdlStamp stamp = Find("MDLA", block);
    if (stamp != MdlStamp::Readable) return stamp == MdlStamp::Absent || StampUnreadable("MDLA");
    model_.mdlaVersion = block.version;
    if (block.version == 0) {
      position_ += kMdlStampSize;
      return true;
    }
    if (!EndIsSound(block))
      return file_.Refuse(": the MDLA block has an invalid end offset; its animations are dropped");
    position_ = block.end;
    ReadAnimations(file_, block, model_.meshes.size(), *model_.puppet);
    return true;
  }

  bool ReadMorphBlock() {
    MdlBlock block;
    if (!FindOptional("MDMP", block, model_.mdmpVersion)) return false;
    if (block.end != 0 && !ReadMorph(file_, block, model_.meshes, model_.puppet->bones.size(), model_.morphSections))
      file_.Note(": the MDMP block is malformed; skipped");
    return true;
  }

  void ReadExtraMatrixBlock() {
    MdlBlock block;
    if (FindOptional("MDLE", block, model_.mdleVersion) && block.end != 0)
      ReadExtraMatrices(file_, block, *model_.puppet);
  }

  // False ends the search; without the block its end is 0.
  bool FindOptional(const char* letters, MdlBlock& block, std::int32_t& version) {
    const MdlStamp stamp = Find(letters, block);
    if (stamp != MdlStamp::Readable) return stamp == MdlStamp::Absent || StampUnreadable(letters);
    version = block.version;
    if (!EndIsSound(block))
      return file_.Refuse(": the %s block has an invalid end offset; later blocks are not looked for", letters);
    position_ = block.end;
    return true;
  }

  bool StampUnreadable(const char* letters) const {
    return file_.Refuse(": the %s stamp is not readable; later blocks are not looked for", letters);
  }

  void NoteTrailingByte() const {
    const auto byte = file_.From(position_).Read<std::uint8_t>();
    if (model_.version >= 14 && byte != 0)
      file_.Note(": the byte after the last block is %u, not 0; skipped", unsigned{byte});
  }

  const MdlFile& file_;
  std::size_t position_;
  WPMdl& model_;
};

void FinishPuppet(const MdlFile& file, WPMdl& model) {
  WPPuppet& puppet = *model.puppet;
  puppet.skinningAlpha = (model.meshes.front().flags & WPMdl::Mesh::kSkinningAlpha) != 0;
  puppet.prepared();
  file.Note(": MDL version %d, MDLS %d, MDLA %d, %zu bones, %zu animations", model.version, model.mdlsVersion,
            model.mdlaVersion, puppet.bones.size(), puppet.animations.size());
  PreparePuppetMorphMetadata(model);
}

}  // namespace

bool WPMdlParser::Parse(std::string_view path, const fs::VFS& vfs, WPMdl& out) {
  out = {};
  MdlFile file(path);
  WPMdl model;
  std::size_t position = 0;
  if (!file.Load(vfs) || !ReadMeshes(file, model, position) || !BlockSearch(file, position, model).ReadAll())
    return false;
  if (model.puppet) FinishPuppet(file, model);
  out = std::move(model);
  return true;
}

}  // namespace zadaradud
