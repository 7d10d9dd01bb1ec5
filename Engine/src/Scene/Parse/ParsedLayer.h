#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud {

class SceneImageEffectLayer;
class SceneNode;
struct WPPuppet;

// A layer as it was built, for what is done once all of them are there: parents, attachments, order.
struct ParsedLayer {
  std::size_t index = 0;       // among the document's objects
  std::int32_t id = 0;         // 0 for none
  std::int32_t parentId = -1;  // -1 for none
  std::string name;
  std::string authoredName;
  std::string attachment;  // where it hangs on the parent's puppet
  std::shared_ptr<SceneNode> node;
  bool bound = false;  // to what moves and shows it; a stand-in is not
  std::shared_ptr<SceneImageEffectLayer> effectLayer;
  std::shared_ptr<const WPPuppet> puppet;
  WPPuppetLayer puppetLayer;
};

}  // namespace zadaradud
