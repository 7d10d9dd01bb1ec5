#include "Platform/Dispatch/Numbers.h"

#include <vector>

namespace dispatch {
namespace {

std::string write(double value, std::chars_format format, int precision) {
  // The largest double has 309 digits before the point.
  std::vector<char> text(320 + (precision > 0 ? precision : 0));
  return {text.data(), std::to_chars(text.data(), text.data() + text.size(), value, format, precision).ptr};
}

}  // namespace

std::string writeNumber(double value, int precision) { return write(value, std::chars_format::general, precision); }

std::string writeFixed(double value, int decimals) { return write(value, std::chars_format::fixed, decimals); }

}  // namespace dispatch
