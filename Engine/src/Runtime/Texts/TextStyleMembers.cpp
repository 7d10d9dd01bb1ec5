#include "Runtime/Texts/TextStyleMembers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <span>
#include <type_traits>

#include "Platform/Dispatch/Numbers.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/Text/TextAlignment.h"
#include "Scene/Text/TextLayerState.h"
#include "Scene/Text/TextStyleFields.h"

namespace zadaradud {
namespace {

using State = TextLayerState;
using enum TextStyleMember::Changes;

std::optional<float> TakeFinite(std::string_view& text) {
  const std::optional<double> number = dispatch::takeNumber(text);
  const float narrowed = number ? static_cast<float>(*number) : NAN;
  return std::isfinite(narrowed) ? std::optional(narrowed) : std::nullopt;
}

bool ParseTextNumbers(std::string_view text, std::span<float> numbers) {
  for (float& number : numbers) {
    const std::optional<float> taken = TakeFinite(text);
    if (!taken) return false;
    number = *taken;
  }
  return text.find_first_not_of(" \t\n\v\f\r") == text.npos;
}

bool Parse(std::string_view text, float& number) { return ParseTextNumbers(text, {&number, 1}); }

template <int N>
bool Parse(std::string_view text, linalg::Matrix<float, N, 1>& vector) {
  return ParseTextNumbers(text, vector.data);
}

bool Parse(std::string_view text, bool& flag) {
  flag = text == "1";
  return flag || text == "0";
}

bool Parse(std::string_view text, std::int32_t& whole) {
  using Limits = std::numeric_limits<std::int32_t>;
  const std::optional<double> number = dispatch::readNumber(text);
  if (!number || !(*number >= Limits::min() && *number <= Limits::max())) return false;
  whole = static_cast<std::int32_t>(*number);
  return true;
}

// With as few digits as read back the same.
std::string Format(float number) {
  for (int digits = 6;; ++digits) {
    std::string text = dispatch::writeNumber(number, digits);
    if (digits == 9 || dispatch::readNumber<float>(text) == number) return text;
  }
}

template <int N>
std::string Format(const linalg::Matrix<float, N, 1>& vector) {
  std::string text;
  for (const float component : vector.data) text += (text.empty() ? "" : " ") + dispatch::writeNumber(component, 17);
  return text;
}

std::string Format(bool flag) { return flag ? "1" : "0"; }
std::string Format(std::int32_t whole) { return std::to_string(whole); }

template <auto Field, class AnyState>
auto& FieldOf(AnyState& state) {
  if constexpr (std::is_invocable_v<decltype(Field), TextStyle&>)
    return state.style.*Field;
  else
    return state.*Field;
}

// A field of the state or of its style, in the form that its type has.
template <auto Field>
constexpr TextStyleMember Plain(std::string_view name, TextStyleMember::Changes changes) {
  return {name, changes, [](const State& s) { return Format(FieldOf<Field>(s)); },
          [](State& s, std::string_view value) { return Parse(value, FieldOf<Field>(s)); }};
}

// A word of the state; whatever is written stands for one of those that it can be.
template <std::string State::*Field, std::string_view (*Normalise)(std::string_view)>
constexpr TextStyleMember Word(std::string_view name, TextStyleMember::Changes changes) {
  return {name, changes, [](const State& s) { return std::string(Normalise(s.*Field)); },
          [](State& s, std::string_view value) {
            s.*Field = Normalise(value);
            return true;
          }};
}

std::string_view Horizontal(std::string_view word) { return TextHorizontalAlignWord(ParseTextHorizontalAlign(word)); }
std::string_view Vertical(std::string_view word) { return TextVerticalAlignWord(ParseTextVerticalAlign(word)); }
std::string_view AnchorOrNone(std::string_view word) {
  return ParseTextScreenAnchor(word) == TextScreenAnchor::None ? "none" : word;
}

constexpr TextStyleMember kMembers[] = {
    {"font", Font, [](const State& s) { return s.font; },
     [](State& s, std::string_view value) {
       s.font = value;
       return true;
     }},
    {"pointsize", Layout, [](const State& s) { return Format(s.pointSize); },
     [](State& s, std::string_view value) { return (s.pointSize = TakeFinite(value).value_or(0)) > 0; }},
    Word<&State::horizontalAlign, Horizontal>("horizontalalign", Layout),
    Word<&State::verticalAlign, Vertical>("verticalalign", Layout),
    Word<&State::anchor, AnchorOrNone>("anchor", Anchor),
    Plain<&State::padding>("padding", Layout),
    Plain<&State::spacing>("spacing", Layout),
    Plain<&State::maxWidth>("maxwidth", Layout),
    Plain<&State::maxRows>("maxrows", Layout),
    Plain<&State::limitWidth>("limitwidth", Layout),
    Plain<&State::limitRows>("limitrows", Layout),
    Plain<&State::limitUseEllipsis>("limituseellipsis", Layout),
    Plain<&State::blockAlign>("blockalign", Layout),
    Plain<&State::backgroundColor>("backgroundcolor", Background),
    Plain<&State::backgroundBrightness>("backgroundbrightness", Background),
    Plain<&State::opaqueBackground>("opaquebackground", Materials),
    Plain<&State::distanceField>("msdf", Materials),
    {"depthtest", Materials, [](const State& s) { return std::string(s.depthTest ? "enabled" : "disabled"); },
     [](State& s, std::string_view value) {
       s.depthTest = value == "enabled";
       return true;
     }},
};

// Its switches need other materials.
template <auto Field>
constexpr TextStyleMember OfStyle(const TextStyleField<Field>& field) {
  return Plain<Field>(field.word,
                      std::is_same_v<std::remove_cv_t<decltype(Field)>, bool TextStyle::*> ? Materials : Uniforms);
}
constexpr std::array kStyleMembers =
    std::apply([](const auto&... field) { return std::array{OfStyle(field)...}; }, kTextStyleFields);

}  // namespace

const TextStyleMember* FindTextStyleMember(std::string_view name) {
  const auto in = [name](std::span<const TextStyleMember> members) {
    const auto member = std::ranges::find(members, name, &TextStyleMember::name);
    return member == members.end() ? nullptr : &*member;
  };
  const TextStyleMember* const member = in(kMembers);
  return member ? member : in(kStyleMembers);
}

}  // namespace zadaradud
