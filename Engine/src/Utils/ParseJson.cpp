#include <cstdint>
#include <exception>
#include <utility>

#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

// Builds the document while the library reads it. Unlike the library's own builder it watches the depth.
class DocumentBuilder {
 public:
  json document;
  std::string error;

  bool null() { return Put(nullptr); }
  bool boolean(bool value) { return Put(value); }
  bool number_integer(std::int64_t value) { return Put(value); }
  bool number_unsigned(std::uint64_t value) { return Put(value); }
  bool number_float(double value, const std::string&) { return Put(value); }
  bool string(const std::string& value) { return Put(value); }
  bool binary(const json::binary_t&) { return false; }
  bool start_object(std::size_t) { return Open(json::value_t::object); }
  bool start_array(std::size_t) { return Open(json::value_t::array); }
  bool end_object() { return Close(); }
  bool end_array() { return Close(); }

  bool key(const std::string& name) {
    auto& members = open_.back()->get_ref<json::object_t&>();
    member_ = &members.emplace_hint(members.end(), name, nullptr)->second;
    return true;
  }

  bool parse_error(std::size_t, const std::string&, const std::exception& problem) {
    error = problem.what();
    return false;
  }

 private:
  template <class Value>
  json& Place(Value&& value) {
    if (open_.empty()) return document = std::forward<Value>(value);
    if (!open_.back()->is_array()) return *member_ = std::forward<Value>(value);
    return open_.back()->get_ref<json::array_t&>().emplace_back(std::forward<Value>(value));
  }
  template <class Value>
  bool Put(Value&& value) {
    Place(std::forward<Value>(value));
    return true;
  }
  bool Open(json::value_t kind) {
    if (open_.size() == kMaxJsonDepth) {
      error = "it nests deeper than " + std::to_string(kMaxJsonDepth) + " levels";
      return false;
    }
    open_.push_back(&Place(json(kind)));
    return true;
  }
  bool Close() {
    open_.pop_back();
    return true;
  }

  std::vector<json*> open_;
  json* member_ = nullptr;  // of the innermost object
};

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

std::string WithoutTrailingCommas(std::string_view text) {
  std::string kept;
  kept.reserve(text.size());
  bool quoted = false, escaped = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (quoted) {
      if (c == '"' && !escaped) quoted = false;
      escaped = c == '\\' && !escaped;
    } else if (c == '"') {
      quoted = true;
    } else if (c == ',') {
      std::size_t next = i + 1;
      while (next < text.size() && IsBlank(text[next])) ++next;
      if (next < text.size() && (text[next] == ']' || text[next] == '}')) continue;
    }
    kept += c;
  }
  return kept;
}

}  // namespace

std::string ParseJsonStrictly(std::string_view text, json& out) {
  try {
    DocumentBuilder builder;
    if (!json::sax_parse(text, &builder)) return std::move(builder.error);
    out = std::move(builder.document);
    return {};
  } catch (const std::exception& problem) {
    return problem.what();
  }
}

bool ParseJson(std::string_view text, json& out, CallSite site) {
  const std::string error = ParseJsonStrictly(text, out);
  if (error.empty() || ParseJsonStrictly(WithoutTrailingCommas(text), out).empty()) return true;
  ZadaradudLog(1, site.FileName(), site.line, "%s: json parse failed: %s", site.function, error.c_str());
  return false;
}

bool JsonNestsWithin(std::string_view text, std::size_t levels) {
  std::size_t depth = 0;
  bool quoted = false, escaped = false;
  for (const char c : text) {
    if (quoted) {
      if (c == '"' && !escaped) quoted = false;
      escaped = c == '\\' && !escaped;
    } else if (c == '"') {
      quoted = true;
    } else if (c == '[' || c == '{') {
      if (++depth > levels) return false;
    } else if ((c == ']' || c == '}') && depth > 0) {
      --depth;
    }
  }
  return true;
}

}  // namespace zadaradud
