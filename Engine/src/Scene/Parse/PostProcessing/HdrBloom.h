// Bloom for scenes in high dynamic range: the picture's bright parts are halved in size again and again, and the levels
// added up on the way back.
#pragma once

#include <cstdint>

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
class PostProcessChain;
class Scene;
struct BloomBindings;

// The last pass of any bloom draws here.
inline constexpr const char* kBloomCombined = "_rt_bloom_combine";

// As many levels as the picture can be halved to, 8 at most, or as the author wants.
std::int32_t HDRBloomLevels(std::int32_t iterations, const Scene& scene);

// The bindings may be null. False when a pass doesn't load. Throws when a material that it can't do without is missing.
bool BuildHdrBloom(PostProcessChain& chain, const wpscene::WPSceneGeneral& general, BloomBindings* bindings);

}  // namespace zadaradud
