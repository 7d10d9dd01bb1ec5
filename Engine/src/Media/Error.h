// Why a clip could not be read. Readers fill the caller's record, which may be absent, and never throw.
#pragma once

#include <cstdint>
#include <string>

namespace zadaradud::media {

enum class ErrorKind : std::uint8_t {
  kOk,
  kNotThisFormat,  // another reader may be tried
  kTruncated,
  kCorrupt,
  kUnsupported,  // valid, but not handled
  kLimitExceeded,
  kReadFailed,  // the operating system refused the bytes
};

struct Error {
  ErrorKind kind = ErrorKind::kOk;
  std::string message;       // lower case, without a full stop
  std::uint64_t offset = 0;  // in the source; 0 when there is none
};

const char* ErrorKindName(ErrorKind kind);

// One line for a person: "truncated at offset 1234: the input ends early".
std::string Describe(const Error& error);

// Both answer false, so that a failing step can return them.
bool Fail(Error* error, ErrorKind kind, std::string message, std::uint64_t offset);
bool Fail(std::string* error, std::string text);

}  // namespace zadaradud::media
