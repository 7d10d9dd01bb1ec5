#include <cmath>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextStyles.h"
#include "Scripting/Engine/Natives/MakeLayer.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

LayerTransforms& Layers(NativeCall& c) { return *c.scene.layers; }

JSValue Scale(NativeCall& c) {
  const std::string_view key = c.Key();
  return c.Answer(c.scene.nodes->HasNodeNamed(key) ? Layers(c).NodeScale(key) : Vector3f{1, 1, 1});
}

JSValue SetVisible(NativeCall& c) {
  const bool visible = c.Flag(1);  // to hide what is hidden takes no layer
  return Nothing(Layers(c).SetNodeVisible(visible ? c.Key() : c.Text(0), visible));
}

JSValue SetSortOrder(NativeCall& c) {
  const double order = c.Number(1);
  return c.Answer(std::isfinite(order) && c.scene.order->SetNodeSortOrder(c.Text(0), Truncated(order)));
}

JSValue SetText(NativeCall& c) {
  const std::string_view key = c.Key(), whole = c.Text(1, kLongestScriptText);
  const std::string_view text = CutText(whole, c.context.made.RoomForText(key));
  if (c.scene.texts->SetNodeText(key, std::string(text))) c.context.made.ReplaceText(key, text.size());
  return Nothing();
}

JSValue SetTextStyle(NativeCall& c) {
  const std::string_view key = c.Key(), member = c.Text(1), value = c.Text(2);
  if (member == "font" && !IsPrintable(value)) return c.Answer(false);
  // A font is read from its file, and some styles need shaders of their own.
  return c.Answer(WhileLoading(c, [&] { return c.scene.textStyles->SetNodeTextStyle(key, member, value); }));
}

JSValue SetParent(NativeCall& c) {
  return c.Answer(c.scene.parents->SetNodeParent(c.Key(), c.Text(1), c.Given(2) ? c.Index(2) : -1, c.Flag(3)));
}

JSValue AttachmentTexture(NativeCall& c) {
  return c.Answer(c.scene.parents->AttachmentToTexture(c.Key(), c.Text(1), c.Index(2)), JS_NULL);
}

JSValue CursorTarget(NativeCall& c) {
  const std::optional<NodeCursorTarget> target = c.scene.cursor->NodeCursorTargetOf(c.Key());
  return target ? c.Tuple(+target->hitTestable, +target->solid, +target->stopsPropagation) : Nothing();
}

JSValue SetCursorTarget(NativeCall& c) {
  const std::string_view key = c.Key();
  const std::optional<NodeCursorTarget> target = c.scene.cursor->NodeCursorTargetOf(key);
  if (target) c.scene.cursor->SetNodeCursorTarget(std::string(key), target->hitTestable, c.Flag(1), c.Flag(2));
  return c.Answer(target.has_value());
}

JSValue CursorData(NativeCall& c) {
  const auto [at, hitBox] = c.scene.cursor->CursorEventForLayer(c.Key(), c.Flag(1));
  return hitBox ? c.Tuple(at.x(), at.y(), at.z(), *hitBox) : c.Answer(at);
}

JSValue Light(NativeCall& c) {
  const std::string_view key = c.Key(), member = c.Text(1);
  if (member == "light") return c.Answer(c.scene.lights->NodeLightKind(key));
  return c.Answer(c.scene.lights->NodeLightMember(key, member));
}

JSValue SetLight(NativeCall& c) {
  const std::string_view key = c.Key(), member = c.Text(1);
  if (member == "light") return c.Answer(c.scene.lights->SetNodeLightKind(key, std::string(c.Text(2))));
  return c.Answer(c.scene.lights->SetNodeLightMember(key, member, c.Numbers(2)));
}

// As in a scene file, the origin is from now on the place of the edge or corner.
JSValue StandOn(NativeCall& c) {
  const std::string_view key = c.Key(), edge = c.Text(1);
  return Nothing(Layers(c).SetNodeAnchorAlignment(key, std::string(edge), Layers(c).NodeTranslate(key)));
}

constexpr Native kNatives[] = {
    {"origin", [](NativeCall& c) { return c.Answer(Layers(c).NodeTranslate(c.Text(0))); }},
    {"setOrigin", [](NativeCall& c) { return Nothing(Layers(c).SetNodeTranslate(c.Key(), c.Triple(1))); }},
    {"scale", Scale},
    {"setScale", [](NativeCall& c) { return Nothing(Layers(c).SetNodeScale(c.Key(), c.Triple(1))); }},
    {"rotation", [](NativeCall& c) { return c.Answer(Layers(c).NodeRotation(c.Key())); }},
    {"setRotation", [](NativeCall& c) { return Nothing(Layers(c).SetNodeRotation(c.Key(), c.Triple(1))); }},
    {"rotateObjectSpace", [](NativeCall& c) { return Nothing(Layers(c).RotateNodeObjectSpace(c.Key(), c.Triple(1))); }},
    {"size", [](NativeCall& c) { return c.Answer(Layers(c).NodeSize(c.Key())); }},
    {"setSize", [](NativeCall& c) { return c.Answer(Layers(c).SetNodeSize(c.Key(), c.Pair(1))); }},
    {"parallax", [](NativeCall& c) { return c.Answer(Layers(c).NodeParallaxDepth(c.Key())); }},
    {"setParallax", [](NativeCall& c) { return Nothing(Layers(c).SetNodeParallaxDepth(c.Key(), c.Pair(1))); }},
    {"matrix", [](NativeCall& c) { return c.Answer(Layers(c).NodeTransformMatrix(c.Key())); }},
    {"alignment", [](NativeCall& c) { return c.Answer(Layers(c).NodeAlignment(c.Text(0))); }},
    {"standOn", StandOn},
    {"setAlignment",
     [](NativeCall& c) { return Nothing(Layers(c).SetNodeAlignment(c.Key(), std::string(c.Text(1)))); }},

    {"visible", [](NativeCall& c) { return c.Answer(Layers(c).NodeVisible(c.Text(0))); }},
    {"setVisible", SetVisible},
    {"color", [](NativeCall& c) { return c.Answer(Layers(c).NodeColor(c.Key())); }},
    {"setColor", [](NativeCall& c) { return Nothing(Layers(c).SetNodeColor(c.Key(), c.Triple(1))); }},
    {"alpha", [](NativeCall& c) { return c.Answer(Layers(c).NodeAlpha(c.Key())); }},
    {"setAlpha", [](NativeCall& c) { return Nothing(Layers(c).SetNodeAlpha(c.Key(), c.Float(1))); }},
    {"layerFlag", [](NativeCall& c) { return c.Answer(c.scene.flags->NodeLayerFlag(c.Key(), c.Text(1))); }},
    {"setLayerFlag",
     [](NativeCall& c) { return c.Answer(c.scene.flags->SetNodeLayerFlag(c.Key(), c.Text(1), c.Number(2))); }},
    {"sortOrder", [](NativeCall& c) { return c.Answer(c.scene.order->NodeSortOrder(c.Text(0))); }},
    {"setSortOrder", SetSortOrder},

    {"text", [](NativeCall& c) { return c.Answer(c.scene.texts->NodeText(c.Key())); }},
    {"setText", SetText},
    {"textStyle", [](NativeCall& c) { return c.Answer(c.scene.textStyles->NodeTextStyle(c.Key(), c.Text(1))); }},
    {"setTextStyle", SetTextStyle},

    {"parent", [](NativeCall& c) { return c.Answer(Layers(c).NodeParentName(c.Text(0))); }},
    {"setParent", SetParent},
    {"attachmentIndex",
     [](NativeCall& c) { return c.Answer(c.scene.parents->NodeAttachmentIndex(c.Key(), c.Text(1))); }},
    {"attachmentMatrix",
     [](NativeCall& c) { return c.Answer(c.scene.parents->NodeAttachmentMatrix(c.Key(), c.Index(1))); }},
    {"attachmentTexture", AttachmentTexture},

    {"cursorTarget", CursorTarget},
    {"setCursorTarget", SetCursorTarget},
    {"cursorData", CursorData},

    {"light", Light},
    {"setLight", SetLight},
};

}  // namespace

std::span<const Native> LayerNatives() { return kNatives; }

}  // namespace zadaradud
