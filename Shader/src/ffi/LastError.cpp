#include "ffi/LastError.h"

#include <algorithm>
#include <utility>

namespace xlat::ffi {
namespace {

// Other things that end with the thread may still ask for its error, when the text is already gone.
thread_local bool is_gone = false;

struct Text {
  std::string text = kNoError;
  ~Text() { is_gone = true; }
};
thread_local Text last;

}  // namespace

std::string c_string(std::string text) {
  std::ranges::replace(text, '\0', ' ');
  return text;
}

void set_last_error(std::string text) noexcept {
  if (!is_gone) last.text = c_string(std::move(text));
}

const char* last_error() noexcept { return is_gone ? kNoError : last.text.c_str(); }

}  // namespace xlat::ffi
