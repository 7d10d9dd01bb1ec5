#pragma once

#include <string>
#include <string_view>

#include "Platform/Gpu/Types.h"

// Names for what the GPU does, for the tools that show its work. Making them takes time, so they are off until the
// environment variable ZORVANE_GPU_LABELS asks for them.
namespace zadaradud::metal {

struct ScenePassDescription;

enum class GpuLabelMode { Off, On, Split };  // Split: every pass is a render pass of its own

GpuLabelMode ParseGpuLabelMode(const char* value);  // null when the variable is not set
GpuLabelMode GpuLabelSwitch();                      // read once
inline bool GpuLabelsOn() { return GpuLabelSwitch() != GpuLabelMode::Off; }

// Tools want ASCII: other letters become "?", several in a row one.
std::string GpuLabel(std::string text);
std::string PixelFormatLabel(gpu::Format format);

std::string PassLabel(const ScenePassDescription& pass, gpu::Format format);

}  // namespace zadaradud::metal
