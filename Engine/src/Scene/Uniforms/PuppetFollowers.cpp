#include "Scene/Uniforms/PuppetFollowers.h"

#include <algorithm>

#include "Scene/IsSeen.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr float kVisibleWeight = 0.001f;

// With a runtime context the puppets have been posed already. Without one, whoever needs the pose asks for it.
std::span<const Matrix4f> PoseOf(WPPuppetLayer& puppet, const std::vector<PuppetAttachment>& attachments,
                                 const Scene& scene) {
  if (scene.runtime) return puppet.lastFrame();
  if (puppet.simulates()) {
    const auto hung = std::ranges::find_if(attachments, [](const auto& a) { return a.node && a.node->Parent(); });
    if (hung != attachments.end()) puppet.setLayerWorld(hung->node->Parent()->WorldTrans());
  }
  return puppet.genFrame(scene.runTime);
}

Matrix4d Affine(Matrix4f m) {
  m(3, 0) = m(3, 1) = m(3, 2) = 0;
  m(3, 3) = 1;
  return m.Cast<double>();
}

}  // namespace

void PuppetFollowers::Attach(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments) {
  for (const PuppetAttachment& attachment : attachments) {
    if (!attachment.node) continue;
    Detach(attachment.node);
    attachment.node->attachmentIndex = attachment.attachment;
  }
  Group group{std::move(puppet), std::move(attachments)};
  Update(group);
  const auto known = std::ranges::find(groups_, group.puppet, &Group::puppet);
  if (known == groups_.end())
    groups_.push_back(std::move(group));
  else
    known->attachments.insert(known->attachments.end(), group.attachments.begin(), group.attachments.end());
}

void PuppetFollowers::Detach(const SceneNode* node) {
  for (Group& group : groups_)
    std::erase_if(group.attachments, [node](const PuppetAttachment& a) { return a.node == node; });
  std::erase_if(groups_, [](const Group& group) { return group.attachments.empty(); });
}

void PuppetFollowers::Paint(WPPuppetLayer puppet, SceneNode* source, SceneNode* painter, std::size_t channelCount) {
  if (!source || !painter) return;
  const std::size_t vectors = std::max<std::size_t>(1, (channelCount + 3) / 4);
  Update(channels_.emplace_back(Channels{std::move(puppet), source, painter, std::vector<float>(4 * vectors)}));
}

void PuppetFollowers::Forget(const SceneNode* node) {
  Detach(node);
  std::erase_if(channels_, [node](const Channels& c) { return c.source == node || c.painter == node; });
}

void PuppetFollowers::Update() {
  for (Group& group : groups_) Update(group);
  for (Channels& channels : channels_) Update(channels);
}

void PuppetFollowers::Update(const WPPuppetLayer& puppet) {
  for (Group& group : groups_)
    if (group.puppet == puppet) Update(group);
}

void PuppetFollowers::Update(Group& group) const {
  const std::span<const Matrix4f> bones = PoseOf(group.puppet, group.attachments, scene_);
  for (const PuppetAttachment& attachment : group.attachments) {
    if (!attachment.node || attachment.bone >= bones.size()) continue;
    const Matrix4d place = Affine(bones[attachment.bone]) * Affine(attachment.offset);
    const std::optional<Matrix4d>& last = attachment.node->LocalPreTransform();
    if (!last || !linalg::IsApprox(*last, place, 1e-10)) attachment.node->SetLocalPreTransform(place);
  }
}

void PuppetFollowers::Update(Channels& channels) const {
  channels.puppet.textureChannelWeights(scene_.runTime, channels.weights);
  const bool painted = std::ranges::any_of(channels.weights, [](float weight) { return weight > kVisibleWeight; });
  channels.painter->visible = painted && IsSeen(*channels.source);
}

std::span<const float> PuppetFollowers::ChannelWeights(const SceneNode* painter) const {
  const auto it = std::ranges::find(channels_, painter, &Channels::painter);
  return it == channels_.end() ? std::span<const float>{} : it->weights;
}

}  // namespace zadaradud
