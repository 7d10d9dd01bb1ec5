// Reads the textures of a wallpaper by name: the .tex file below "/assets/materials/", else a picture or clip beside
// the scene, else a file of the host that the user chose.
//
// Keeps nothing between calls; several threads may read at once while nobody sets anything.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Fs/VFS.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Textures/ClipFacts.h"

namespace zadaradud {

class WPTexImageParser final : public IImageParser {
 public:
  // Without a file space only files of the host are found. Without a probe, loose clips count as unreadable.
  explicit WPTexImageParser(const fs::VFS* vfs, ClipProbe probeClip = {})
      : vfs_(vfs), probeClip_(std::move(probeClip)) {}

  std::shared_ptr<Image> Parse(std::string_view name) override;
  ImageHeader ParseHeader(std::string_view name) override;
  std::string PictureStamp(std::string_view name) const override;

 private:
  enum class Place { Nowhere, Container, LooseFile };
  Place Find(std::string_view name, std::string& containerPath) const;

  std::shared_ptr<Image> ParseLooseAsset(std::string_view name) const;
  ImageHeader ParseLooseAssetHeader(std::string_view name) const;

  const fs::VFS* const vfs_;
  const ClipProbe probeClip_;
};

}  // namespace zadaradud
