// A folder of the host as a mountable file system.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Fs/FoldedNames.h"
#include "Fs/Fs.h"

namespace zadaradud::fs {

class PhysicalFs final : public Fs {
 public:
  explicit PhysicalFs(std::string root) : root_(std::move(root)) {}

  bool Contains(std::string_view path) const override;
  std::shared_ptr<IBinaryStream> Open(std::string_view path) override;
  std::shared_ptr<IBinaryStreamW> OpenW(std::string_view path) override;  // makes missing folders
  bool Rename(std::string_view from, std::string_view to) override;
  std::string Stamp(std::string_view path) const override;
  bool PhysicalPath(std::string_view path, std::string* out) const override;

 private:
  // Nothing for a path that could leave the folder.
  std::optional<std::string> HostPath(std::string_view path) const;

  std::string root_;
  mutable FoldedNames names_;
};

// Null after a log line when there is no such folder and it may not, or can't, be created.
std::unique_ptr<PhysicalFs> CreatePhysicalFs(std::string_view root, bool create);

}  // namespace zadaradud::fs
