#include "Api/LastError.h"

namespace zadaradud::api {
namespace {

thread_local std::string lastError;

}  // namespace

void ClearLastError() noexcept { lastError.clear(); }

int Fail(std::string_view text, std::string_view detail) noexcept {
  try {
    lastError = text;
    lastError += detail;
  } catch (...) {  // without memory the text stays partial; the result tells all the same
  }
  return 1;
}

}  // namespace zadaradud::api

const char* tev_last_error(void) { return zadaradud::api::lastError.c_str(); }
