// The members of a text's style by their words in scene documents. Documents, sliders and scripts all go by this list.
#pragma once

#include <string_view>
#include <tuple>

#include "Scene/Text/TextStyle.h"

namespace zadaradud {

template <auto Field>
struct TextStyleField {
  static constexpr auto kField = Field;
  std::string_view word;
};

inline constexpr std::tuple kTextStyleFields{
    TextStyleField<&TextStyle::outline>{"outline"},
    TextStyleField<&TextStyle::outlineThickness>{"outlinethickness"},
    TextStyleField<&TextStyle::outlineColor>{"outlinecolor"},
    TextStyleField<&TextStyle::blur>{"blur"},
    TextStyleField<&TextStyle::blurSize>{"blursize"},
    TextStyleField<&TextStyle::dropShadow>{"dropshadow"},
    TextStyleField<&TextStyle::dropShadowSize>{"dropshadowsize"},
    TextStyleField<&TextStyle::dropShadowOpacity>{"dropshadowopacity"},
    TextStyleField<&TextStyle::dropShadowOffset>{"dropshadowoffset"},
    TextStyleField<&TextStyle::dropShadowColor>{"dropshadowcolor"},
};

// Calls `visit` with each word and the pointer to its member.
template <class Visit>
void ForEachTextStyleField(const Visit& visit) {
  std::apply([&](const auto&... each) { (visit(each.word, each.kField), ...); }, kTextStyleFields);
}

}  // namespace zadaradud
