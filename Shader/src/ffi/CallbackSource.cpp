#include "ffi/CallbackSource.h"

#include <cstddef>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#include "base/Utf8.h"

namespace xlat::ffi {
namespace {

// Gives the bytes back whatever becomes of them.
class OwnedBuffer {
 public:
  explicit OwnedBuffer(const XlatShaderIncludeBuffer& buffer) : buffer_(buffer) {}
  OwnedBuffer(const OwnedBuffer&) = delete;
  OwnedBuffer& operator=(const OwnedBuffer&) = delete;
  ~OwnedBuffer() {
    if (buffer_.data && buffer_.release) buffer_.release(buffer_.data, buffer_.len, buffer_.release_context);
  }

  bool is_null() const { return !buffer_.data; }
  std::size_t size() const { return buffer_.len; }
  std::string_view text() const { return {reinterpret_cast<const char*>(buffer_.data), buffer_.len}; }

 private:
  XlatShaderIncludeBuffer buffer_;
};

}  // namespace

source::ReadResult CallbackSource::read(std::string_view path) {
  std::string name(path);
  const auto refuse = [&](include::IncludeErrorKind kind) {
    return include::IncludeError{std::move(name), std::move(kind)};
  };
  if (!callback_) return refuse(include::NotFound{});
  const OwnedBuffer buffer(callback_(name.c_str(), user_data_));
  if (buffer.is_null() && buffer.size() == 0) return refuse(include::NotFound{});
  if (buffer.is_null()) return refuse(include::NullWithLength{buffer.size()});
  if (buffer.size() > std::size_t(std::numeric_limits<std::ptrdiff_t>::max()))
    throw std::length_error("the include " + name + " claims to be longer than memory");
  if (utf8::valid_prefix(buffer.text()) < buffer.size()) return refuse(include::InvalidUtf8{});
  return std::make_shared<const std::string>(buffer.text());
}

}  // namespace xlat::ffi
