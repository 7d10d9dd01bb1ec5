#include "backend/Binding.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Names.h"
#include "base/Text.h"

namespace xlat::binding {
namespace {

struct Table {
  std::string_view name;
  std::uint32_t highest_slot;
  std::uint32_t first_gpu_binding;
};
constexpr Table kTables[] = {{"buffer", 30, 0}, {"texture", 127, 32}, {"sampler", 15, 160}};

const Table& table_of(SlotKind kind) { return kTables[static_cast<std::size_t>(kind)]; }

}  // namespace

std::string_view kind_name(SlotKind kind) { return table_of(kind).name; }

std::uint32_t gpu_binding(const Binding& binding) {
  return table_of(binding.slot_kind).first_gpu_binding + binding.slot;
}

std::string Binding::to_json() const {
  return json::object({{"name", json::string(name)},
                       {"set", std::to_string(set)},
                       {"binding", std::to_string(binding)},
                       {"slot_kind", json::string(kind_name(slot_kind))},
                       {"slot", std::to_string(slot)}});
}

Result<std::vector<Binding>, BindingError> assign_stage_slots(const std::vector<StageResource>& resources) {
  std::vector<Binding> bindings;
  for (const StageResource& resource : resources) {
    const std::string name = text::quote(resource.name);
    if (!names::is_valid_resource_name(resource.name))
      return BindingError{false,
                          "metal binding map cannot name a global resource: " + name + " is not an ASCII identifier"};
    if (resource.set != 0)
      return BindingError{false, "metal binding map cannot cover global " + name + ": it uses descriptor set " +
                                     std::to_string(resource.set)};
    if (!resource.binding)
      return BindingError{
          false, "metal binding map cannot cover global " + name + ": it has no binding and no slot can be invented"};
    bindings.push_back({resource.name, 0, *resource.binding, 0, resource.kind});
  }

  for (const SlotKind kind : {SlotKind::Buffer, SlotKind::Texture, SlotKind::Sampler}) {
    std::vector<Binding*> ordered;
    for (Binding& binding : bindings)
      if (binding.slot_kind == kind) ordered.push_back(&binding);
    std::ranges::stable_sort(ordered, {}, &Binding::binding);
    for (std::uint32_t slot = 0; slot < ordered.size(); ++slot) {
      const Table& table = table_of(kind);
      if (slot > table.highest_slot)
        return BindingError{true, "metal binding map: resource " + text::quote(ordered[slot]->name) + " needs " +
                                      std::string(table.name) + " slot " + std::to_string(slot) +
                                      ", above the argument-table limit of " + std::to_string(table.highest_slot) +
                                      " for " + std::string(table.name) + " slots"};
      ordered[slot]->slot = slot;
    }
  }
  return bindings;
}

}  // namespace xlat::binding
