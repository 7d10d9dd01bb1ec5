// How values are written in scene documents, and the readers for them.
//
// A value stands there plainly, or as "value" in a setting: an object that also names what changes the value while the
// scene runs ("user", "script", "animation"). All readers take both. What can't be read leaves its destination alone.
//
// There are several readers for vectors because authors' scenes rely on what each member accepts:
//
//                        7            "7"          "1 2"        "1 2 3 4"    [1, 2]
//   ReadStrictVec<3>     7 0 0        -            -            -            -
//   ReadTolerantVec3     7 7 7        7 y z        1 2 z        1 2 3        -
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

namespace zadaradud::wpscene {

// A member as it is written; null when there is none.
const nlohmann::json& Member(const nlohmann::json& object, std::string_view key);

// The elements of a member; none when it isn't a list.
const nlohmann::json::array_t& ListMember(const nlohmann::json& object, std::string_view key);

// The plain value of a member; null for a setting without one.
const nlohmann::json& UnwrapSetting(const nlohmann::json& value);

// Whether a user property or a script gives the value.
bool SettingIsDriven(const nlohmann::json& setting);

// Whether the value is an object that has any of these members.
bool HasAnyOf(const nlohmann::json& value, std::initializer_list<std::string_view> members);

// Takes the next run of characters between blanks; empty at the end.
std::string_view TakeToken(std::string_view& text, std::string_view blanks = " \t\n\v\f\r");

// The number that a text begins with, as the C library reads it: "1.5px" is 1.5, "1e39" infinite, "0x10" 16.
bool ParseNumberToken(std::string_view text, float& out);

// Exactly N numbers, with one blank between them in a text; a single number is the first component, the others are 0.
template <std::size_t N>
bool ReadStrictVec(const nlohmann::json& value, std::array<float, N>& out);

// A single number is all three components. A text may have fewer, and then leaves the others alone, or more. What isn't
// a finite number is logged.
bool ReadTolerantVec3(const nlohmann::json& value, std::array<float, 3>& out);

// A number without a fraction that fits; settings are not looked into. For ids.
std::optional<std::int32_t> ReadExactInteger(const nlohmann::json& value);

// A finite number, cut to a whole one and to the range of T.
template <std::integral T>
std::optional<T> ReadWholeNumber(const nlohmann::json& value);

// Readers of an object's member. True when there was something to read. ReadText wants a text, and no setting.
bool ReadText(const nlohmann::json& object, std::string_view key, std::string& out);
bool ReadPlainString(const nlohmann::json& object, std::string_view key, std::string& out);
bool ReadPlainFlag(const nlohmann::json& object, std::string_view key, bool& out);
bool ReadPlainNumber(const nlohmann::json& object, std::string_view key, float& out);
bool ReadPlainNumber(const nlohmann::json& object, std::string_view key, double& out);
bool ReadNumberSetting(const nlohmann::json& object, std::string_view key, std::int32_t& out);
bool ReadUnsigned(const nlohmann::json& object, std::string_view key, std::uint32_t& out);  // not from below 0
template <std::size_t N>
bool ReadPlainVec(const nlohmann::json& object, std::string_view key, std::array<float, N>& out);  // strictly

// Keeps a member as it is written, readable or not, so that it can be bound to what drives it.
void KeepSetting(const nlohmann::json& object, std::string_view key, nlohmann::json& setting);

// These keep the member and read it.
bool ReadScalarSetting(const nlohmann::json& object, std::string_view key, float& out, nlohmann::json& setting);
bool ReadScalarSetting(const nlohmann::json& object, std::string_view key, bool& out, nlohmann::json& setting);
bool ReadVec3Setting(const nlohmann::json& object, std::string_view key, std::array<float, 3>& out,
                     nlohmann::json& setting);
bool ReadTolerantVec3Setting(const nlohmann::json& object, std::string_view key, std::array<float, 3>& out,
                             nlohmann::json& setting);

}  // namespace zadaradud::wpscene
