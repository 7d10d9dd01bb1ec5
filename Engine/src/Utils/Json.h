// How the readers of wallpaper documents reach into JSON: leniently, and without exceptions.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

// Who asked, for the log lines. Callers leave it out: it names the place of the call by itself.
struct CallSite {
  const char* file = "";
  const char* function = "";
  int line = 0;

  static constexpr CallSite Here(const char* file = __builtin_FILE(), const char* function = __builtin_FUNCTION(),
                                 int line = __builtin_LINE()) {
    return {file, function, line};
  }
  constexpr const char* FileName() const {
    const char* name = file;
    for (const char* c = file; *c; ++c)
      if (*c == '/') name = c + 1;
    return name;
  }
};

template <class T>
concept JsonReadable = std::same_as<T, bool> || std::same_as<T, int> || std::same_as<T, unsigned> ||
    std::same_as<T, float> || std::same_as<T, double> || std::same_as<T, std::string> ||
    std::same_as<T, std::vector<float>> || std::same_as<T, std::array<int, 3>> ||
    std::same_as<T, std::array<float, 2>> || std::same_as<T, std::array<float, 3>>;

struct JsonLookup {
  bool lookupKey = true;    // false: `node` itself is the datum, and the key only names it in the log
  bool logMissing = false;  // true: a missing member is worth a log line
};

// Reads the member `key` of `node`, or what that member holds under "value". True when `out` was written; it keeps
// its content, the caller's default, when the member is missing, null or unusable, and the latter is logged.
// Numbers read booleans too and clamp to their range; lists also read one number or a text such as "0.5 1 0".
template <JsonReadable T>
bool GetJsonValue(const nlohmann::json& node, std::string_view key, T& out, JsonLookup lookup = {},
                  CallSite site = CallSite::Here());

// Parses a document, forgiving commas before a closing bracket. True when `out` was replaced; a failure is logged.
bool ParseJson(std::string_view text, nlohmann::json& out, CallSite site = CallSite::Here());

// Parses a document as it stands. Empty when `out` was replaced, else what is wrong with the text.
std::string ParseJsonStrictly(std::string_view text, nlohmann::json& out);

// Both refuse what nests deeper: the JSON library copies and prints by recursion, and could exhaust the stack.
inline constexpr std::size_t kMaxJsonDepth = 512;

// Whether the brackets of a text, those inside strings aside, nest no deeper than `levels`.
bool JsonNestsWithin(std::string_view text, std::size_t levels = kMaxJsonDepth);

}  // namespace zadaradud
