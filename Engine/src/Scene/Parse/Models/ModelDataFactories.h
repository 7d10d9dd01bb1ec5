// Builds what the models of scripts need of the parser, inside the script's call, on the thread that owns the scene.
#pragma once

#include <cstdint>
#include <functional>

#include "Scene/Parse/LazyParseContext.h"

namespace zadaradud {

class ModelData;

// The chooser leads from the samples that the scene wants to those that it can have; it may be empty.
void InstallModelDataFactories(ModelData& models, const LazyBuildSource& source,
                               std::function<std::uint32_t(std::uint32_t)> sampleCountChooser);

}  // namespace zadaradud
