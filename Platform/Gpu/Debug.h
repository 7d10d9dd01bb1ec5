// Finding mistakes: for tests and for debugging, not for wallpapers on a desk.
#pragma once
#include <string>
#include <vector>

namespace gpu {

// Checks every call into Vulkan from now on. Before the first systemDevice().
void validate();

// What the checks complained about since the last call, hints on speed aside. Any thread.
std::vector<std::string> takeValidationMessages();

// Until no device works for the program any more, or a device hangs.
void awaitAllWork();

// Paints contents that nobody may rely on in magenta: whatever shows it was loaded or stored by mistake.
void paintDontCare(bool on);

}  // namespace gpu
