#include "Media/Error.h"

#include <iterator>
#include <utility>

namespace zadaradud::media {

const char* ErrorKindName(ErrorKind kind) {
  static constexpr const char* kNames[] = {"no error",    "not this format", "truncated",  "corrupt",
                                           "unsupported", "limit exceeded",  "read failed"};
  const auto index = static_cast<std::size_t>(kind);
  return index < std::size(kNames) ? kNames[index] : "unknown error";
}

std::string Describe(const Error& error) {
  std::string text = ErrorKindName(error.kind);
  if (error.kind == ErrorKind::kOk) return text;
  if (error.offset != 0) text += " at offset " + std::to_string(error.offset);
  if (!error.message.empty()) text += ": " + error.message;
  return text;
}

bool Fail(Error* error, ErrorKind kind, std::string message, std::uint64_t offset) {
  if (error) *error = {kind, std::move(message), offset};
  return false;
}

bool Fail(std::string* error, std::string text) {
  if (error) *error = std::move(text);
  return false;
}

}  // namespace zadaradud::media
