// The bones, attachments, hit boxes and blend shapes of a WPPuppetLayer, as others read and write them.
#include <algorithm>
#include <ranges>

#include "Scene/LineOfSight.h"
#include "Scene/Puppet/PuppetLayerState.h"

namespace zadaradud {
namespace {

template <class Records>
std::int32_t IndexNamed(const Records& records, std::string_view name) {
  const auto found = std::ranges::find(records, name, &Records::value_type::name);
  return found != records.end() ? static_cast<std::int32_t>(found - records.begin()) : -1;
}

const WPPuppet::Attachment* AttachmentAt(const WPPuppet* puppet, std::int32_t index) {
  if (!puppet || static_cast<std::size_t>(index) >= puppet->attachments.size()) return nullptr;
  return puppet->attachments[index].bone < puppet->bones.size() ? &puppet->attachments[index] : nullptr;
}

Matrix4f Placed(const Matrix4f& bone, const WPPuppet::Attachment& attachment) {
  return (Widened(bone) * Widened(attachment.matrix)).Cast<float>();
}

// The whole line counts, also behind its origin.
bool LineMeetsBox(const Vector3d& origin, const Vector3d& direction, const Vector3f& halfExtents) {
  const Vector3d half{std::abs(halfExtents.x()), std::abs(halfExtents.y()), std::abs(halfExtents.z())};
  return PartInBox({origin, direction}, {-half, half}).has_value();
}

char Lower(char letter) { return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter; }

// Scripts reach the shapes of the first mesh only.
PuppetMorphState::Mesh* MeshWithShape(PuppetLayerState* state, std::int32_t shape) {
  if (!state || state->morphs.meshes.empty()) return nullptr;
  PuppetMorphState::Mesh& mesh = state->morphs.meshes.front();
  return static_cast<std::size_t>(shape) < mesh.weights.size() ? &mesh : nullptr;
}

}  // namespace

std::size_t WPPuppetLayer::boneCount() const { return puppet_ ? puppet_->bones.size() : 0; }

std::int32_t WPPuppetLayer::boneIndex(std::string_view name) const {
  return puppet_ && !name.empty() ? IndexNamed(puppet_->bones, name) : -1;
}

std::int32_t WPPuppetLayer::boneParent(std::int32_t bone) const {
  return static_cast<std::size_t>(bone) < boneCount() ? puppet_->bones[bone].parent : -1;
}

std::span<const Matrix4f> WPPuppetLayer::modelBones() const {
  return state_ ? state_->modelBones : std::span<const Matrix4f>();
}

std::span<const Matrix4f> WPPuppetLayer::localBones() const {
  return state_ ? state_->localBones : std::span<const Matrix4f>();
}

bool WPPuppetLayer::setModelBone(std::int32_t bone, const Matrix4f& m) { return holdBone(false, bone, m); }
bool WPPuppetLayer::setLocalBone(std::int32_t bone, const Matrix4f& m) { return holdBone(true, bone, m); }

bool WPPuppetLayer::holdBone(bool local, std::int32_t index, const Matrix4f& m) {
  const auto bone = static_cast<std::size_t>(index);
  if (bone >= boneCount() || !AllFinite(m)) return false;
  const Matrix4f affine = Widened(m).Cast<float>();
  applyBoneWrite(local, bone, affine);
  std::erase_if(state_->scriptWrites, [&](const auto& write) { return write.local == local && write.bone == bone; });
  state_->scriptWrites.push_back({local, bone, affine});
  return true;
}

void WPPuppetLayer::applyBoneWrite(bool local, std::size_t bone, const Matrix4f& m) {
  State& state = *state_;
  const std::vector<WPPuppet::Bone>& bones = puppet_->bones;
  for (PuppetMorphState::Mesh& mesh : state.morphs.meshes) mesh.dirty = true;
  const auto place = [&](std::size_t i, const Matrix4f& model) {
    StoreIfFinite(state.modelBones[i], model);
    StoreIfFinite(state.skinning[i], state.modelBones[i] * bones[i].inverseBind);
  };
  if (!local) return place(bone, m);

  state.localBones[bone] = m;
  thread_local std::vector<bool> moved;
  moved.assign(bones.size(), false);
  for (std::size_t i = bone; i < bones.size(); ++i) {
    const std::int32_t parent = bones[i].parent;
    moved[i] = i == bone || (parent >= 0 && moved[parent]);
    if (moved[i]) place(i, parent >= 0 ? state.modelBones[parent] * state.localBones[i] : state.localBones[i]);
  }
}

std::int32_t WPPuppetLayer::attachmentIndex(std::string_view name) const {
  return puppet_ ? IndexNamed(puppet_->attachments, name) : -1;
}

std::optional<WPPuppetLayer::AttachmentBinding> WPPuppetLayer::attachmentBinding(std::int32_t index) const {
  const WPPuppet::Attachment* const attachment = AttachmentAt(puppet_.get(), index);
  if (!attachment) return std::nullopt;
  return AttachmentBinding{attachment->bone, Placed(puppet_->bones[attachment->bone].bindModel, *attachment)};
}

std::optional<Matrix4f> WPPuppetLayer::attachmentTransform(std::int32_t index) const {
  const WPPuppet::Attachment* const attachment = AttachmentAt(puppet_.get(), index);
  if (!attachment) return std::nullopt;
  return Placed(state_->modelBones[attachment->bone], *attachment);
}

std::optional<std::string> WPPuppetLayer::hitBoxName(const Matrix4d& layerWorld, const Vector3d& origin,
                                                     const Vector3d& direction) const {
  if (!state_ || !state_->clock || state_->kind != CompositionKind::Image) return std::nullopt;
  const bool aimed = std::ranges::any_of(direction.data, [](double part) { return std::abs(part) > 1e-12; });
  if (!aimed || !AllFinite(origin) || !AllFinite(direction)) return std::nullopt;
  for (const std::uint32_t index : puppet_->boneRemap | std::views::reverse) {
    if (index >= boneCount()) continue;
    const WPPuppet::Bone& bone = puppet_->bones[index];
    if (!bone.hasHitBox || !AllFinite(bone.hitBoxSize)) continue;
    const Matrix4d intoBox = Inverse(layerWorld * Widened(state_->modelBones[index]) * Widened(bone.hitBoxMatrix));
    if (AllFinite(intoBox) && LineMeetsBox(Transformed(intoBox, origin), Linear(intoBox) * direction, bone.hitBoxSize))
      return bone.name.empty() ? std::to_string(index) : bone.name;
  }
  return std::nullopt;
}

std::int32_t WPPuppetLayer::blendShapeIndex(std::string_view name) const {
  if (!puppet_ || puppet_->morphs.empty() || name.empty()) return -1;
  const std::vector<PuppetMorphShapeInfo>& shapes = puppet_->morphs.front().shapes;
  for (std::size_t i = 0; i < shapes.size(); ++i)
    if (std::ranges::equal(shapes[i].name, name, {}, Lower, Lower)) return static_cast<std::int32_t>(i);
  return -1;
}

std::optional<float> WPPuppetLayer::blendShapeWeight(std::int32_t shape) const {
  const PuppetMorphState::Mesh* const mesh = MeshWithShape(state_.get(), shape);
  return mesh ? std::optional(mesh->weights[shape]) : std::nullopt;
}

bool WPPuppetLayer::setBlendShapeWeight(std::int32_t shape, float weight) {
  PuppetMorphState::Mesh* const mesh = MeshWithShape(state_.get(), shape);
  if (!mesh || !std::isfinite(weight)) return false;
  mesh->Override(shape, weight);
  return true;
}

const PuppetMorphUniforms* WPPuppetLayer::morphUniforms(std::int32_t index) const {
  if (!state_ || static_cast<std::size_t>(index) >= state_->morphs.meshes.size()) return nullptr;
  PuppetMorphState::Mesh& mesh = state_->morphs.meshes[index];
  return mesh.weights.empty() ? nullptr : &mesh.Uniforms(puppet_->morphs[index], state_->modelBones);
}

}  // namespace zadaradud
