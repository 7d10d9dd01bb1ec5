// Included files that the host hands over through its callback.
#pragma once

#include <string_view>

#include "source/Source.h"
#include "xlat_shader.h"

namespace xlat::ffi {

// Copies every text and gives the host's bytes back at once.
class CallbackSource : public source::IncludeSource {
 public:
  CallbackSource(XlatShaderIncludeCallback callback, void* user_data) : callback_(callback), user_data_(user_data) {}

  source::ReadResult read(std::string_view path) override;

 private:
  XlatShaderIncludeCallback callback_;
  void* user_data_;
};

}  // namespace xlat::ffi
