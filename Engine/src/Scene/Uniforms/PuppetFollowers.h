// What follows the pose of a puppet: layers that hang on its bones, and nodes that paint its blended textures.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud {

class Scene;
class SceneNode;

// Nodes are forgotten here before they are destroyed.
class PuppetFollowers {
 public:
  explicit PuppetFollowers(const Scene& scene) : scene_(scene) {}

  // A node hangs on one bone at a time: the last one that it was attached to.
  void Attach(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments);
  void Detach(const SceneNode* node);
  // The painter is drawn while somebody sees the source and some channel has weight.
  void Paint(WPPuppetLayer puppet, SceneNode* source, SceneNode* painter, std::size_t channelCount);
  void Forget(const SceneNode* node);

  void Update();                             // all of them
  void Update(const WPPuppetLayer& puppet);  // the layers that hang on it

  std::span<const float> ChannelWeights(const SceneNode* painter) const;

 private:
  struct Group {
    WPPuppetLayer puppet;
    std::vector<PuppetAttachment> attachments;
  };
  struct Channels {
    WPPuppetLayer puppet;
    SceneNode* source;
    SceneNode* painter;
    std::vector<float> weights;
  };

  void Update(Group& group) const;
  void Update(Channels& channels) const;

  const Scene& scene_;
  std::vector<Group> groups_;
  std::vector<Channels> channels_;
};

}  // namespace zadaradud
