// Attachments, morph targets and the second matrix of each bone.
#include "Scene/Parse/Models/MdlBlocks.h"

namespace zadaradud {

namespace {

using Mesh = WPMdl::Mesh;

// A list after its size in bytes, which must be the one expected.
template <typename T>
bool ReadEntries(MdlCursor& cursor, std::uint32_t count, std::vector<T>& entries) {
  return cursor.Read<std::uint32_t>() == std::uint64_t{count} * sizeof(T) && cursor.Read(entries, count);
}

bool ReadMorphTarget(MdlCursor& cursor, std::int32_t meshFlags, std::size_t boneCount, std::uint32_t& entryCount,
                     WPMdl::MorphSectionData& target) {
  target.words = cursor.Read<std::array<std::int32_t, 2>>();
  target.name = cursor.Text();

  constexpr std::uint32_t entryBytes = 6;
  const auto bytes = cursor.Read<std::uint32_t>();
  if (!cursor.ok() || bytes % entryBytes != 0 || bytes / entryBytes > entryCount) return false;
  entryCount = bytes / entryBytes;
  if (!cursor.Read(target.positionDeltas, entryCount)) return false;

  if (meshFlags & Mesh::kMorphNormals && !ReadEntries(cursor, entryCount, target.normalDeltas)) return false;
  if (meshFlags & Mesh::kMorphExtra && !ReadEntries(cursor, entryCount, target.extraDeltas)) return false;
  if (meshFlags & Mesh::kMorphWords && !ReadEntries(cursor, entryCount, target.entryWords)) return false;
  if ((meshFlags & Mesh::kMorphModifiers) == 0) return cursor.ok();
  target.modifier = cursor.Read<std::array<std::int32_t, 4>>();
  target.hasModifier = true;
  return cursor.ok() && static_cast<std::uint32_t>(target.modifier[0]) < boneCount;
}

bool ReadMorphSection(MdlCursor& cursor, std::int32_t meshFlags, std::size_t boneCount, WPMdl::MorphSection& section) {
  const auto targets = cursor.Read<std::uint16_t>();
  if (targets == 0) return cursor.ok();
  section.sectionWord = cursor.Read<std::int32_t>();
  section.entryCount = cursor.Read<std::uint32_t>();
  for (unsigned i = 0; i < targets; ++i)
    if (!ReadMorphTarget(cursor, meshFlags, boneCount, section.entryCount, section.targets.emplace_back()))
      return false;
  return true;
}

}  // namespace

bool ReadAttachments(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet) {
  constexpr std::size_t smallestAttachment = 67;
  MdlCursor cursor(file.bytes(), block.start + kMdlBlockHeaderSize, block.end);
  const auto count = cursor.Read<std::uint16_t>();
  if (!cursor.ok() || !cursor.Fits(count, smallestAttachment))
    return file.Refuse(": %u attachments cannot fit in their block", unsigned{count});
  puppet.attachments.resize(count);
  for (WPPuppet::Attachment& attachment : puppet.attachments) {
    attachment.bone = cursor.Read<std::uint16_t>();
    attachment.name = cursor.Text();
    if (!cursor.ReadMatrix(attachment.matrix))
      return file.Refuse(": an attachment is cut short or has a matrix that is not finite");
  }
  if (cursor.position() != block.end)
    file.Note(": the attachment body ended at %llu, its declared end is %llu",
              static_cast<unsigned long long>(cursor.position()), static_cast<unsigned long long>(block.end));
  return true;
}

bool ReadMorph(const MdlFile& file, const MdlBlock& block, const std::vector<Mesh>& meshes, std::size_t boneCount,
               std::vector<WPMdl::MorphSection>& sections) {
  MdlCursor cursor(file.bytes(), block.start + kMdlBlockHeaderSize, block.end);
  std::vector<WPMdl::MorphSection> read(meshes.size());
  for (std::size_t i = 0; i < meshes.size(); ++i)
    if (!ReadMorphSection(cursor, meshes[i].flags, boneCount, read[i])) return false;
  if (cursor.position() != block.end) return false;
  sections = std::move(read);
  return true;
}

void ReadExtraMatrices(const MdlFile& file, const MdlBlock& block, WPPuppet& puppet) {
  MdlCursor cursor(file.bytes(), block.start + kMdlBlockHeaderSize, block.end);
  std::vector<Matrix4f> matrices;
  if (!ReadEntries(cursor, static_cast<std::uint32_t>(puppet.bones.size()), matrices))
    return file.Note(": the MDLE block does not hold one matrix per bone; skipped");
  for (std::size_t i = 0; i < matrices.size(); ++i) {
    for (int column = 0; column < 4; ++column) matrices[i](3, column) = column == 3 ? 1 : 0;
    puppet.bones[i].extraMatrix = matrices[i];
    puppet.bones[i].hasExtraMatrix = true;
  }
}

}  // namespace zadaradud
