// A drawable as the command buffer sees it that presents it.
#pragma once
#include "Platform/Gpu/Commands.h"

namespace gpu {

class Presentable : public Drawable {
 public:
  // The picture is complete. It goes on show once the one before it has been there for so long. Any thread.
  virtual void show(double minimumSeconds) = 0;
  virtual void neverShown() = 0;
};

}  // namespace gpu
