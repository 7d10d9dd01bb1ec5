#include "preprocess/DirectiveLine.h"

#include <algorithm>

#include "source/Characters.h"

namespace xlat::preprocess {
namespace {

using namespace characters;

std::string_view behind_hash(std::string_view line) { return line.substr(line.find('#') + 1); }

std::string with_joined_lines(std::string_view text) {
  std::string joined;
  for (std::size_t end; (end = text.find("\\\n")) != text.npos; text.remove_prefix(end + 2))
    joined.append(text.substr(0, end)).push_back(' ');
  return joined.append(text);
}

// Where the `//` comment of the arguments starts, or their size.
std::size_t comment_start(std::string_view args) {
  std::size_t at = 0;
  if (args.starts_with('<'))
    if (const std::size_t close = args.find('>'); close != args.npos) at = close + 1;
  for (bool in_string = false; at < args.size(); ++at) {
    if (args[at] == '"' && (at == 0 || args[at - 1] != '\\')) in_string = !in_string;
    if (!in_string && args.substr(at, 2) == "//") return at;
  }
  return args.size();
}

}  // namespace

std::string_view directive_name(std::string_view line) {
  return leading_word(without_leading_blanks(behind_hash(line)));
}

DirectiveLine parse_directive(std::string_view line) {
  const std::string_view rest = behind_hash(line);
  const std::string_view name = directive_name(line);
  const std::string args =
      with_joined_lines(without_leading_blanks(rest.substr(name.data() + name.size() - rest.data())));
  return {.name = std::string(name),
          .args = std::string(trim(std::string_view(args).substr(0, comment_start(args)))),
          .normalized = '#' + std::string(trim(rest))};
}

std::optional<Definition> parse_define(std::string_view args) {
  const std::string_view name = leading_word(args);
  if (!is_name(name)) return std::nullopt;
  const std::string_view rest = args.substr(name.size());
  if (!rest.starts_with('(')) {
    const std::string_view body = trim_start(rest);
    if (!rest.empty() && body.size() == rest.size()) return std::nullopt;
    return Definition{std::string(name), std::string(trim_end(body)), false};
  }
  int depth = 0;
  for (std::size_t at = 0; at < rest.size(); ++at) {
    if (rest[at] == '(') ++depth;
    if (rest[at] == ')' && --depth == 0)
      return Definition{std::string(name), std::string(trim(rest.substr(at + 1))), true};
  }
  return std::nullopt;
}

std::optional<std::string> parse_include(std::string_view args) {
  const bool angled = args.size() >= 2 && args.front() == '<' && args.back() == '>';
  const bool quoted = args.size() >= 2 && args.front() == '"' && args.find('"', 1) == args.size() - 1;
  if (!angled && !quoted) return std::nullopt;
  std::string path(args.substr(1, args.size() - 2));
  std::ranges::replace(path, '\\', '/');
  return path;
}

}  // namespace xlat::preprocess
