// A package (".pkg"): the files of a wallpaper in one archive, as a read-only mountable file system.
//
//   u32 length, version text | u32 count | per file: u32 length, name, u32 offset, u32 size | the files' bytes
//
// All little-endian; offsets count from the end of the table. Files may be read on several threads at once.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Fs/Fs.h"
#include "Utils/StringMap.h"

namespace zadaradud::fs {

class WPPkgFs final : public Fs {
 public:
  // Null after a log line when the file isn't a package. Files that lie outside the archive are left out.
  static std::unique_ptr<WPPkgFs> CreatePkgFs(std::string_view hostPath);

  bool Contains(std::string_view path) const override { return Find(path) >= 0; }
  std::shared_ptr<IBinaryStream> Open(std::string_view path) override;
  std::shared_ptr<IBinaryStreamW> OpenW(std::string_view) override { return nullptr; }
  std::string Stamp(std::string_view path) const override;

 private:
  struct Entry {
    std::int64_t offset;  // in the archive
    std::int64_t size;
  };

  // The entry of that name, else of one that differs in letter case only; -1 when absent.
  std::int64_t Find(std::string_view path) const;

  std::string path_;
  std::vector<Entry> entries_;
  StringMap<std::int64_t> exact_, folded_;  // the place of a name's entry
};

}  // namespace zadaradud::fs
