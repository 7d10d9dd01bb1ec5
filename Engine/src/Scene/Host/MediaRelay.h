#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/Host/SceneHostRecords.h"

namespace zadaradud {

class IImageParser;
class SceneRuntimeContext;

// What plays on the machine, kept for scenes that come later. On the render thread.
class MediaRelay {
 public:
  bool enabled() const { return enabled_; }
  void setEnabled(bool on);  // off forgets everything

  // Keeps the last event of each type, 16 types at most.
  void retain(std::string_view json);
  void replayTo(SceneRuntimeContext& context) const;

  // Publishes the cover picture, and keeps it for scenes that come later. True when a picture changed.
  bool showArtwork(IImageParser* images, ArtworkPayload artwork);
  void replayArtwork(IImageParser* images) const;

 private:
  bool enabled_ = false;
  std::vector<std::pair<std::string, std::string>> events_;  // type and JSON, oldest type first
  std::optional<ArtworkPayload> artwork_;
};

}  // namespace zadaradud
