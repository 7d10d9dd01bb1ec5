#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"

// Who looks at the result of a clear or a copy. When all of these passes are hidden, the work can be left out.
//
// Both answer for each pass of the list with the numbers of its readers, or with nothing when the pass must run anyway.
// `order` holds the pass numbers in the order in which they run; empty means list order.
namespace zadaradud::metal {

using PassTest = std::function<bool(std::size_t pass)>;
using PassReaders = std::vector<std::optional<std::vector<std::size_t>>>;

// `acceptClear`: whether that clear may be left out at all. `drawActsAsClear`: whether a draw that clears its target
// leaves nothing of the old content to see.
PassReaders PlanUnreadClears(std::span<const ScenePassDescription> passes, std::span<const std::size_t> order,
                             const PassTest& acceptClear, const PassTest& drawActsAsClear);

PassReaders PlanUnreadCopies(std::span<const ScenePassDescription> passes, std::span<const std::size_t> order,
                             const PassTest& acceptCopy);

}  // namespace zadaradud::metal
