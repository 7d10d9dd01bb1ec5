#include "Scene/Host/PreviewImage.h"

#include <algorithm>
#include <fstream>
#include <nlohmann/json.hpp>

#include "Fs/FoldedNames.h"

namespace zadaradud::surface {
namespace {

namespace files = std::filesystem;

constexpr std::uintmax_t kLargestManifest = 8u << 20;
constexpr std::uintmax_t kLargestPicture = 32u << 20;

std::string DeclaredPreview(const files::path& projectFile) {
  std::error_code error;
  const std::uintmax_t size = files::file_size(projectFile, error);
  if (error || size == 0 || size > kLargestManifest) return {};
  std::ifstream file(projectFile, std::ios::binary);
  std::string text(size, '\0');
  if (!file.read(text.data(), static_cast<std::streamsize>(size))) return {};
  const nlohmann::json project = nlohmann::json::parse(text, nullptr, false);
  const auto preview = project.is_object() ? project.find("preview") : project.end();
  return preview != project.end() && preview->is_string() ? preview->get<std::string>() : std::string();
}

std::optional<files::path> UsableFileInside(const files::path& folder, const files::path& name) {
  if (name.empty() || name.has_root_path() || std::ranges::find(name, files::path("..")) != name.end()) return {};
  std::error_code error;
  const files::path home = files::weakly_canonical(folder, error);
  if (error) return {};
  const files::path found = files::weakly_canonical(fs::FoldedNames().Resolve(folder.string(), name.string()), error);
  if (error) return {};
  // A link may lead out of the folder, so the resolved places are compared, not the names.
  const auto [inHome, inFound] = std::ranges::mismatch(home, found);
  if (inHome != home.end() || inFound == found.end()) return {};
  if (!files::is_regular_file(found, error) || error) return {};
  const std::uintmax_t size = files::file_size(found, error);
  return !error && size >= 1 && size <= kLargestPicture ? std::optional(found) : std::nullopt;
}

}  // namespace

std::optional<files::path> PickPreviewFile(const files::path& folder, std::string_view declared) {
  for (const std::string_view name : {declared, std::string_view("preview.jpg"), std::string_view("preview.jpeg"),
                                      std::string_view("preview.png"), std::string_view("preview.gif")})
    if (auto file = UsableFileInside(folder, name)) return file;
  return {};
}

std::string FindPreviewImage(const std::string& source) {
  if (source.empty()) return {};
  std::error_code error;
  const files::path path(source);
  const bool isFolder = files::is_directory(path, error);
  const files::path folder = isFolder ? path : path.parent_path();
  if (folder.empty()) return {};
  const files::path manifest = !isFolder && path.filename() == "project.json" ? path : folder / "project.json";
  return PickPreviewFile(folder, DeclaredPreview(manifest)).value_or(files::path()).string();
}

}  // namespace zadaradud::surface
