#include "Runtime/Layers/LayerRegistration.h"

#include <string>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/ModelData.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/ParticleLayers.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"

namespace zadaradud {

struct LayerRegistrationMemo {
  LayerRestorers restorers;
  RuntimeListLengths listLengths{};
};

void LayerRegistration::UnregisterNode(std::string_view name) {
  const std::string layer(name);  // the caller's may be the key of a record that goes
  context_.particles->ForgetLayer(layer);
  context_.modelData->ForgetModelDataLayer(layer);
  context_.nodes->ForgetLayer(layer);
  context_.order->ForgetLayer(layer);
  context_.names->ForgetLayer(layer);
  context_.nodeBindings->ForgetLayer(layer);
  context_.materials->ForgetLayer(layer);
  context_.layers->ForgetLayer(layer);
  context_.puppets->ForgetLayer(layer);
  context_.flags->ForgetLayer(layer);
  context_.lights->ForgetLayer(layer);
  context_.textCards->ForgetLayer(layer);
  context_.cursor->ForgetLayer(layer);
  context_.cards->ForgetLayer(layer);
  context_.effects->ForgetLayer(layer);
  context_.sounds->ForgetLayer(layer);
  context_.runtimeLayers->ForgetLayer(layer);
  context_.videos->ForgetLayer(layer);
  context_.texts->ForgetLayer(layer);
}

std::shared_ptr<const LayerRegistrationMemo> LayerRegistration::CaptureNodeRegistration(std::string_view layer) const {
  auto memo = std::make_shared<LayerRegistrationMemo>();
  LayerRestorers& restorers = memo->restorers;
  context_.nodes->SaveLayer(layer, restorers);  // first: bindings and cards point into its record
  context_.order->SaveLayer(layer, restorers);
  context_.nodeBindings->SaveLayer(layer, restorers);
  context_.materials->SaveLayer(layer, restorers);
  context_.cards->SaveLayer(layer, restorers);
  context_.layers->SaveLayer(layer, restorers);
  context_.cursor->SaveLayer(layer, restorers);
  context_.puppets->SaveLayer(layer, restorers);
  context_.texts->SaveLayer(layer, restorers);
  context_.textCards->SaveLayer(layer, restorers);
  context_.runtimeLayers->SaveLayer(layer, restorers);
  context_.videos->SaveLayer(layer, restorers);
  context_.sounds->SaveLayer(layer, restorers);
  context_.effects->SaveLayer(layer, restorers);
  for (std::size_t list = 0; list < memo->listLengths.size(); ++list)
    memo->listLengths[list] = RuntimeListLength(static_cast<RuntimeList>(list));
  return memo;
}

void LayerRegistration::RollbackNodeRegistration(std::string_view layer, SceneNode* failedNode,
                                                 std::shared_ptr<const LayerRegistrationMemo> memo) {
  if (!failedNode || context_.nodes->FindNode(layer) != failedNode) return;
  UnregisterNode(layer);
  if (!memo) return;
  TrimRuntimeLists(memo->listLengths);
  for (const auto& restore : memo->restorers) restore();
}

std::size_t LayerRegistration::RuntimeListLength(RuntimeList list) const {
  switch (list) {
    case RuntimeList::ValueListeners:
      return context_.values->ListenerCount();
    case RuntimeList::ScriptedValues:
      return context_.scripts->ScriptedValueSlots();
    case RuntimeList::MaterialConstants:
      return context_.materials->ConstantCount();
    case RuntimeList::ScalarAnimations:
      return context_.clocks->AnimationCount();
    case RuntimeList::OwnedValues:
      return context_.values->ValueCount();
  }
  return 0;
}

void LayerRegistration::TrimRuntimeLists(const RuntimeListLengths& lengths) {
  const auto of = [&](RuntimeList list) { return lengths[static_cast<std::size_t>(list)]; };
  context_.values->TrimListeners(of(RuntimeList::ValueListeners));
  context_.scripts->TrimScriptsTo(of(RuntimeList::ScriptedValues));
  context_.materials->TrimConstants(of(RuntimeList::MaterialConstants));
  context_.clocks->TrimAnimations(of(RuntimeList::ScalarAnimations));
  context_.values->TrimValues(of(RuntimeList::OwnedValues), [this](const DynamicValue* value) {
    context_.properties->ForgetValue(value);
    context_.cards->ForgetValue(value);
  });
}

}  // namespace zadaradud
