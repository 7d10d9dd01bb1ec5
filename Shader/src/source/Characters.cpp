#include "source/Characters.h"

#include <array>

namespace xlat::characters {
namespace {

constexpr std::array<std::string_view, 19> kWideSpaces = {
    "\u0085", "\u00A0", "\u1680", "\u2000", "\u2001", "\u2002", "\u2003", "\u2004", "\u2005", "\u2006",
    "\u2007", "\u2008", "\u2009", "\u200A", "\u2028", "\u2029", "\u202F", "\u205F", "\u3000"};

}  // namespace

std::string_view trim_start(std::string_view text) {
  while (!text.empty()) {
    std::size_t size = is_ascii_space(text.front()) ? 1 : 0;
    if (static_cast<signed char>(text.front()) < 0)
      for (std::string_view space : kWideSpaces)
        if (text.starts_with(space)) size = space.size();
    if (size == 0) break;
    text.remove_prefix(size);
  }
  return text;
}

std::string_view trim_end(std::string_view text) {
  while (!text.empty()) {
    std::size_t size = is_ascii_space(text.back()) ? 1 : 0;
    if (static_cast<signed char>(text.back()) < 0)
      for (std::string_view space : kWideSpaces)
        if (text.ends_with(space)) size = space.size();
    if (size == 0) break;
    text.remove_suffix(size);
  }
  return text;
}

}  // namespace xlat::characters
