#include <cstring>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneMaterial.h"
#include "Scene/SceneNode.h"
#include "Tests/SideBySide/Allocations.h"
#include "Tests/SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

// A thousand bound constants that nobody changed, in tables of usual size, beside comparing the same floats in a row.
SIDE_BY_SIDE("material-constants") {
  SceneRuntimeContext context({});
  std::vector<std::shared_ptr<SceneMaterial>> materials;
  std::vector<Vector4f> wanted(1000, Vector4f{1, 2, 3, 4}), present = wanted;
  for (int i = 0; i < 250; ++i) {
    materials.push_back(std::make_shared<SceneMaterial>());
    for (const char* name : {"g_Alpha", "g_Brightness", "g_Color", "g_Color4", "g_UserAlpha"})
      materials.back()->constants[name] = 1;
    for (const char* name : {"g_Speed", "g_Strength", "g_Scale", "g_Direction"})
      context.materials->RegisterMaterialConstant(materials.back(), name,
                                                  std::make_unique<DynamicValue>(Vector4f{1, 2, 3, 4}), nullptr);
  }
  const auto frame = [&] { context.materials->ApplyMaterialConstantBindings(); };
  side_by_side::expectNoAllocations(frame);
  side_by_side::compare(
      [&] {
        for (int i = 0; i < 100; ++i) frame();
      },
      [&] {
        for (int i = 0; i < 100; ++i)
          for (std::size_t k = 0; k < wanted.size(); ++k)
            side_by_side::keep(std::memcmp(wanted[k].data, present[k].data, sizeof(Vector4f)));
      },
      31);
}

// What a render graph asks of the order: the place of every layer. A thousand beside ten times a hundred.
SIDE_BY_SIDE("layer-order") {
  struct Layers {
    explicit Layers(int count) : nodes(static_cast<std::size_t>(count)) {
      for (int i = 0; i < count; ++i) {
        names.push_back("layer " + std::to_string(i));
        context.nodes->RegisterNode(names.back(), &nodes[static_cast<std::size_t>(i)]);
      }
    }
    void Build() {
      context.order->SortLayer(names.front(), context.order->LayerIndex(names.front()) == 0 ? 1 : 0);
      for (const std::string& name : names) side_by_side::keep(context.order->LayerIndex(name));
    }

    std::vector<std::string> names;
    std::vector<SceneNode> nodes;
    SceneRuntimeContext context{{}};
  };
  Layers large(1000), small(100);
  side_by_side::compare([&] { large.Build(); },
                        [&] {
                          for (int i = 0; i < 10; ++i) small.Build();
                        },
                        101);
}

}  // namespace
}  // namespace zadaradud
