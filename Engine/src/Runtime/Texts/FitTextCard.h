// When a text takes other room, all that has the size of its card follows. Small changes are let pass, because a new
// size of a target costs new textures.
#pragma once

#include <string_view>

#include "Runtime/Texts/TextLayerRenderFrame.h"

namespace zadaradud {

class SceneCamera;
class SceneMesh;
class SceneNode;
class SceneRuntimeContext;
struct EffectCardLink;

// Lets the camera see exactly the frame. Its node is its own.
void FrameTextCamera(SceneCamera& camera, const TextLayerRenderFrame& frame);

// The target from which other layers read the text, and its camera, where the layer has them.
void FitTextLayerComposite(SceneRuntimeContext& context, const SceneNode& node, const TextLayerRenderFrame& frame);

// The quad under the glyphs.
void RefitCardMesh(SceneRuntimeContext& context, SceneMesh& mesh, const TextLayerRenderFrame& frame);

// The targets of the effects, the camera that draws the text into them, and the quad that shows the result.
void ResizeEffectChain(SceneRuntimeContext& context, EffectCardLink& link, std::string_view camera,
                       const TextLayerRenderFrame& frame);

}  // namespace zadaradud
