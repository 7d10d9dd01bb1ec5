#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct EntryPlan;
struct ParseContext;

// Builds the layer of an object that shows a picture, with its effects. False when it can't; the log says why.
bool LoadImageEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan,
                    const wpscene::WPSceneGeneral& general);

}  // namespace zadaradud
