#include "StorageFolder.h"

#include <openssl/sha.h>

#include <cstdlib>
#include <filesystem>

namespace host {
namespace {

namespace fs = std::filesystem;

fs::path StateHome() {
  const char* state = std::getenv("XDG_STATE_HOME");
  const char* home = std::getenv("HOME");
  if (state && *state) return state;
  return home && *home ? fs::path(home) / ".local/state" : fs::path();
}

std::string Digest(const std::string& text) {
  unsigned char bytes[SHA256_DIGEST_LENGTH] = {};
  SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), bytes);
  std::string digits;
  for (int i = 0; i < 16; ++i) digits += {"0123456789abcdef"[bytes[i] >> 4], "0123456789abcdef"[bytes[i] & 15]};
  return digits;
}

}  // namespace

std::string StorageFolder(const std::string& source) {
  constexpr std::size_t kLongestName = 200;  // leaves room for the digest
  const fs::path home = StateHome(), file = source;
  if (home.empty()) return {};
  // Packages without a project may share a folder, and are wallpapers each.
  const fs::path wallpaper = file.extension() == ".json" ? file.parent_path() : file;
  return home / "zorvane" / (file.parent_path().filename().string().substr(0, kLongestName) + "-" + Digest(wallpaper));
}

}  // namespace host
