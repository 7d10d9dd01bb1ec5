// The other side of failNext: each creation asks whether it is the one that has to fail.
#pragma once
#include "Platform/Gpu/Gpu.h"

namespace gpu {

bool fails(Fail);

}  // namespace gpu
