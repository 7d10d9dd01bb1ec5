#pragma once
#include "Platform/Gpu/Gpu.h"

namespace gpu {

Ref<SpatialScaler> makeScaler(Device&, const ScalerDesc&);

}  // namespace gpu
