#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Platform/Gpu/Commands.h"

namespace zadaradud::metal {

class AttachmentStores;

// The render pass that a frame is drawing into. Draws that follow each other on the same attachments share one, and
// what their contents are worth afterwards is decided when it closes.
class OpenRenderPass {
 public:
  struct Attachments {
    gpu::Ref<gpu::Texture> colour;  // multisampled where the target is; the target itself otherwise
    gpu::Ref<gpu::Texture> target;
    gpu::Ref<gpu::Texture> depth;
    bool operator==(const Attachments&) const = default;
  };
  struct Clearing {
    bool clears = false;
    std::array<double, 4> colour{};
    bool operator==(const Clearing&) const = default;
  };

  // Whether a pass can go on in it. One that clears can only while nothing was drawn, and to the same colour.
  bool accepts(const Attachments& attachments, const Clearing& clearing) const;

  // False when the GPU refused.
  bool open(gpu::CommandBuffer& commands, const gpu::RenderPassDesc& pass, const Attachments& attachments,
            const Clearing& clearing, std::string label);
  void join(std::string label);  // for tools only
  void ran(std::size_t step) { lastStep_ = step; }
  void close(const AttachmentStores& stores);

  explicit operator bool() const { return encoder_ != nullptr; }

  // For a draw. What is set already is not set again.
  gpu::RenderEncoder& encoder() { return *encoder_; }
  void setViewport(std::int64_t x, std::int64_t y, std::int64_t width, std::int64_t height);
  void setDepthState(const gpu::Ref<gpu::DepthState>& state);
  void drew() { drew_ = true; }

 private:
  std::unique_ptr<gpu::RenderEncoder> encoder_;
  Attachments attachments_;
  Clearing clearing_;
  gpu::Store colourStore_{}, depthStore_{};  // as opened; Unknown is decided by close()
  bool resolvesDepth_ = false;
  bool drew_ = false;
  std::size_t lastStep_ = 0;
  std::array<std::int64_t, 4> viewport_{};
  gpu::Ref<gpu::DepthState> depthState_;
  std::vector<std::string> labels_;  // of its passes
};

// Many passes in one label: equal neighbours are counted, and a long list is cut.
std::string MergedPassLabel(const std::vector<std::string>& labels);

}  // namespace zadaradud::metal
