#include "Scene/MetalRender/GpuLabels.h"

#include <cstdlib>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"
#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

std::string OwnerLabel(const ScenePassDescription& pass) {
  const SceneNode* node = pass.layerNode ? pass.layerNode : pass.node ? pass.node : pass.owner;
  return node ? " [" + node->name + " #" + std::to_string(node->id) + "]" : std::string();
}

}  // namespace

GpuLabelMode ParseGpuLabelMode(const char* value) {
  const std::string_view text = value ? value : "";
  if (text.empty() || text == "0") return GpuLabelMode::Off;
  return text == "split" ? GpuLabelMode::Split : GpuLabelMode::On;
}

GpuLabelMode GpuLabelSwitch() {
  static const GpuLabelMode mode = ParseGpuLabelMode(std::getenv("ZORVANE_GPU_LABELS"));
  return mode;
}

std::string GpuLabel(std::string text) {
  std::size_t kept = 0;
  for (const char c : text) {
    const bool foreign = static_cast<unsigned char>(c) >= 0x80;
    if (foreign && kept != 0 && text[kept - 1] == '?') continue;
    text[kept++] = foreign ? '?' : c;
  }
  text.resize(kept);
  return text;
}

std::string PixelFormatLabel(gpu::Format format) {
  switch (format) {
    case gpu::Format::R8:
      return "r8";
    case gpu::Format::R16F:
      return "r16f";
    case gpu::Format::RG8:
      return "rg8";
    case gpu::Format::RG16F:
      return "rg16f";
    case gpu::Format::RGBA8:
      return "rgba8";
    case gpu::Format::RGBA8_sRGB:
      return "rgba8srgb";
    case gpu::Format::BGRA8:
      return "bgra8";
    case gpu::Format::BGRA8_sRGB:
      return "bgra8srgb";
    case gpu::Format::RGB10A2:
      return "rgb10a2";
    case gpu::Format::RGBA16F:
      return "rgba16f";
    case gpu::Format::D32F:
      return "d32f";
    default:
      return "fmt" + std::to_string(static_cast<std::uint32_t>(format));
  }
}

std::string PassLabel(const ScenePassDescription& pass, gpu::Format format) {
  if (pass.kind == MetalPassKind::Copy) return "copy " + pass.source + " -> " + pass.target + OwnerLabel(pass);
  std::string label = pass.name + " -> " + pass.target + " " + std::to_string(pass.targetWidth) + "x" +
                      std::to_string(pass.targetHeight) + " " + PixelFormatLabel(format);
  if (pass.sampleCount > 1) label += " x" + std::to_string(pass.sampleCount);
  return label + OwnerLabel(pass);
}

}  // namespace zadaradud::metal
