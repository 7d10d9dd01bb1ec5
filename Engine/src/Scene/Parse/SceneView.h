#pragma once

namespace zadaradud {

namespace wpscene {
struct WPScene;
}
struct ParseContext;
struct SceneParseRequest;

// The cameras of a scene, the targets that every scene is drawn into, and the zoom, which decides the size of both.
void SetUpView(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPScene& document);

}  // namespace zadaradud
