#include "Scene/MetalRender/Draws/PipelineArchives.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "Utils/Log.h"

namespace zadaradud::metal {
namespace {

constexpr std::size_t kMostArchives = 8;
constexpr std::size_t kMostPipelines = 256;  // in one archive

bool IsAsciiAlnum(char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

}  // namespace

std::string PipelineArchiveFileName(std::string_view device, std::string_view translator) {
  std::string name(device.empty() ? "device" : device);
  std::ranges::replace_if(
      name, [](char c) { return !IsAsciiAlnum(c); }, '-');

  std::uint64_t hash = 0x14650fb0739d0383;
  for (const char c : translator) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
  char digits[17];
  std::snprintf(digits, sizeof digits, "%016llx", static_cast<unsigned long long>(hash));
  return "pipelines-" + name + "-" + digits + ".metallib-archive";
}

gpu::Ref<gpu::Archive> PipelineArchives::open(gpu::Device& device, const std::string& folder) {
  std::shared_ptr<Archive> archive;
  {
    std::lock_guard lock(mutex_);
    archive = find(device.id(), folder);
    if (!archive) {
      archive = archives_.emplace_back(std::make_shared<Archive>());
      archive->device = device.id();
      archive->folder = folder;
      if (archives_.size() > kMostArchives) archives_.pop_front();
    }
  }
  std::call_once(archive->opened, [&] {
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    archive->path = std::filesystem::path(folder) / PipelineArchiveFileName(device.name(), translator_);
    std::string unreadable;
    archive->found = device.makeArchive(archive->path, unreadable);
    archive->loaded = archive->found != nullptr;
    archive->collecting = device.makeArchive(archive->found ? archive->path : "", unreadable);
  });
  return archive->found;
}

void PipelineArchives::collect(const gpu::Device& device, const std::string& folder, std::uint64_t id,
                               gpu::RenderPipelineDesc desc) {
  std::shared_ptr<Archive> archive;
  {
    std::lock_guard lock(mutex_);
    archive = find(device.id(), folder);
    if (!archive || archive->offered.size() >= kMostPipelines || !archive->offered.insert(id).second) return;
  }
  ++queued_;
  desc.archives.clear();
  queue_.post([this, archive = std::weak_ptr(archive), desc = std::move(desc)] {
    if (const auto open = archive.lock()) add(open, desc);
  });
}

void PipelineArchives::add(const std::shared_ptr<Archive>& archive, const gpu::RenderPipelineDesc& desc) {
  if (!archive->collecting) return;
  std::string error;
  if (!archive->collecting->add(desc, error)) {
    ZLOG_INFO("metal pipeline archive did not accept a pipeline: %s", error.c_str());
    return;
  }
  queue_.postAfter(quiet_, [this, archive = std::weak_ptr(archive), added = ++archive->added] {
    const auto open = archive.lock();
    if (open && open->added == added) write(*open);
  });
}

// The file is replaced as a whole, so that whoever reads it finds the old one or the new one.
void PipelineArchives::write(Archive& archive) {
  const std::string staged = archive.path + ".tmp" + std::to_string(getpid());
  std::error_code failed;
  std::string error;
  if (!archive.collecting->save(staged, error)) {
    ZLOG_INFO("metal pipeline archive could not be written: %s", error.c_str());
  } else if (std::filesystem::rename(staged, archive.path, failed); failed) {
    ZLOG_INFO("metal pipeline archive could not be published: %s", failed.message().c_str());
  } else {
    ++published_;
    return;
  }
  std::filesystem::remove(staged, failed);
}

bool PipelineArchives::anyLoaded() {
  std::lock_guard lock(mutex_);
  return std::ranges::any_of(archives_, [](const auto& archive) { return archive->loaded.load(); });
}

std::shared_ptr<PipelineArchives::Archive> PipelineArchives::find(std::uint64_t device, std::string_view folder) {
  const auto it = std::ranges::find_if(
      archives_, [&](const auto& archive) { return archive->device == device && archive->folder == folder; });
  return it == archives_.end() ? nullptr : *it;
}

}  // namespace zadaradud::metal
