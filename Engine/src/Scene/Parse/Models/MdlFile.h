// A model file in memory, as the readers of its blocks share it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Fs/VFS.h"
#include "Scene/Parse/Models/MdlCursor.h"

namespace zadaradud {

class MdlFile {
 public:
  explicit MdlFile(std::string_view path) : path_(path) {}
  bool Load(const fs::VFS& vfs);

  std::span<const std::byte> bytes() const { return {bytes_.get(), size_}; }
  std::size_t size() const { return size_; }
  MdlCursor From(std::size_t position) const { return {bytes(), position, size_}; }

  // Log lines that begin with "model" and the path. Refuse is an error, and answers false for its caller to pass on.
  [[gnu::format(printf, 2, 3)]] bool Refuse(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void Note(const char* format, ...) const;

 private:
  const std::string path_;
  std::unique_ptr<std::byte[]> bytes_;
  std::size_t size_ = 0;
};

// Each block begins with four letters, four digits and a 0, and most say next where they end.
inline constexpr std::size_t kMdlStampSize = 9;
inline constexpr std::size_t kMdlBlockHeaderSize = 13;

enum class MdlStamp { Absent, Unreadable, Readable };
MdlStamp LookAtStamp(std::span<const std::byte> file, std::size_t position, std::string_view letters, int& version);

struct MdlBlock {
  std::size_t start = 0;  // of its stamp
  std::size_t end = 0;    // 0 when the block doesn't say
  int version = 0;
};

}  // namespace zadaradud
