#include "backend/Binding.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace xlat::binding {
namespace {

StageResource texture(std::string name, std::uint32_t binding) {
  return {std::move(name), binding, 0, SlotKind::Texture};
}

TEST(Binding, SlotsAreDensePerKindInTheOrderOfBindings) {
  const auto bindings = assign_stage_slots({texture("a", 5),
                                            {"s", 0, 0, SlotKind::Sampler},
                                            texture("b", 2),
                                            {"block", 7, 0, SlotKind::Buffer},
                                            texture("c", 9)});
  ASSERT_TRUE(bindings.ok());
  std::vector<std::uint32_t> slots;
  std::vector<std::uint32_t> on_gpu;
  for (const Binding& binding : *bindings) {
    slots.push_back(binding.slot);
    on_gpu.push_back(gpu_binding(binding));
  }
  EXPECT_EQ(slots, (std::vector<std::uint32_t>{1, 0, 0, 0, 2}));
  EXPECT_EQ(on_gpu, (std::vector<std::uint32_t>{33, 160, 32, 0, 34}));
}

TEST(Binding, RefusesWhatCannotBeBound) {
  std::vector<StageResource> samplers;
  for (std::uint32_t i = 0; i < 17; ++i) samplers.push_back({"s" + std::to_string(i), i, 0, SlotKind::Sampler});
  const struct {
    std::vector<StageResource> resources;
    BindingError error;
  } cases[] = {
      {{{"a b", 0}}, {false, "metal binding map cannot name a global resource: `a b` is not an ASCII identifier"}},
      {{{"a", 0, 1}}, {false, "metal binding map cannot cover global `a`: it uses descriptor set 1"}},
      {{{"a", {}}},
       {false, "metal binding map cannot cover global `a`: it has no binding and no slot can be invented"}},
      {samplers,
       {true,
        "metal binding map: resource `s16` needs sampler slot 16, above the argument-table limit of 15 for sampler "
        "slots"}},
  };
  for (const auto& [resources, error] : cases) {
    const auto result = assign_stage_slots(resources);
    ASSERT_FALSE(result.ok());
    EXPECT_EQ(result.error(), error);
  }
  samplers.pop_back();
  EXPECT_TRUE(assign_stage_slots(samplers).ok());
}

}  // namespace
}  // namespace xlat::binding
