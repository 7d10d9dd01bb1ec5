// What gives a member of a layer its value while the scene runs. It is the same for every kind of layer: a user
// property or a script; or else keyframes, which a script beside them may play. What anybody writes while nothing of
// this changes stays. Called while the scene is parsed.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string_view>

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;

// Keyframes move only some members; beside the others they mean nothing.
enum class Keyframes { Ignored, Played };

// Whose member it is, for its script.
struct MemberOwner {
  std::string_view layer;
  std::int32_t animationLayer = -1;  // of the layer's puppet
};

// The value that the member has to follow: a bool, a float or a Vector3f. Null when nothing drives the member.
template <class Value>
std::unique_ptr<DynamicValue> ResolveMember(SceneRuntimeContext& context, const nlohmann::json& setting,
                                            const MemberOwner& owner, Keyframes keyframes = Keyframes::Ignored);

// Hands it to `write`, now and after every change. Nothing is written while nothing drives the member.
template <class Value>
void BindMember(SceneRuntimeContext& context, const nlohmann::json& setting, const MemberOwner& owner,
                std::function<void(Value)> write, Keyframes keyframes = Keyframes::Ignored);

}  // namespace zadaradud
