// The bytes of a font file that a wallpaper brings. They never change, and copies share them; any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace zadaradud {

class SharedFontData {
 public:
  SharedFontData() = default;
  // No bytes make no font.
  explicit SharedFontData(std::string bytes) {
    static std::atomic<std::uint64_t> made{0};
    if (bytes.empty()) return;
    bytes_ = std::make_shared<const std::string>(std::move(bytes));
    serial_ = ++made;
  }

  explicit operator bool() const { return bytes_ != nullptr; }
  std::string_view bytes() const { return bytes_ ? *bytes_ : std::string_view(); }
  // Names these bytes. Unlike their address it is never given to others when they are gone.
  std::uint64_t serial() const { return serial_; }
  bool HasOtherHolders() const { return bytes_.use_count() > 1; }

 private:
  std::shared_ptr<const std::string> bytes_;
  std::uint64_t serial_ = 0;
};

}  // namespace zadaradud
