#include "Fs/WPPkgFs.h"

#include <optional>

#include "Fs/CBinaryStream.h"
#include "Fs/FileStamp.h"
#include "Fs/FoldedNames.h"
#include "Fs/LimitedBinaryStream.h"
#include "Utils/Log.h"

namespace zadaradud::fs {
namespace {

constexpr std::uint32_t kLargest = 1u << 31;  // lengths, offsets and counts stay below
constexpr std::uint32_t kLongestVersion = 64;
constexpr std::uint32_t kSmallestRow = 12;

// Takes the head of an archive apart, and never asks for more than the file has.
class HeadReader {
 public:
  explicit HeadReader(IBinaryStream& stream) : stream_(stream), remaining_(stream.Size()) {}

  std::int64_t remaining() const { return remaining_; }

  std::optional<std::uint32_t> Number() {
    unsigned char bytes[4];
    if (!Take(bytes, sizeof bytes)) return std::nullopt;
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<std::uint32_t>(bytes[3]) << 24;
  }

  std::optional<std::string> Text(std::uint32_t length) {
    if (length > remaining_) return std::nullopt;
    std::string text(length, '\0');
    if (!Take(text.data(), length)) return std::nullopt;
    return text;
  }

 private:
  bool Take(void* to, std::uint32_t count) {
    if (count > remaining_ || stream_.Read(to, count) != count) return false;
    remaining_ -= count;
    return true;
  }

  IBinaryStream& stream_;
  std::int64_t remaining_;
};

struct Row {
  std::string name;
  std::uint32_t offset, size;
};

std::optional<Row> ReadRow(HeadReader& head) {
  const auto length = head.Number();
  if (!length || *length >= kLargest) return std::nullopt;
  auto name = head.Text(*length);
  const auto offset = name ? head.Number() : std::nullopt;
  const auto size = offset ? head.Number() : std::nullopt;
  if (!size) return std::nullopt;
  return Row{std::move(*name), *offset, *size};
}

}  // namespace

std::unique_ptr<WPPkgFs> WPPkgFs::CreatePkgFs(std::string_view hostPath) {
  const auto reject = [&](const char* reason) {
    ZLOG_ERROR("package \"%.*s\" rejected: %s", static_cast<int>(hostPath.size()), hostPath.data(), reason);
    return nullptr;
  };
  const auto file = t_CreateCBinaryStream<IBinaryStream>(hostPath, "rb");
  if (!file) return nullptr;
  const std::int64_t file_size = file->Size();
  HeadReader head(*file);

  const auto version_length = head.Number();
  if (!version_length || *version_length == 0 || *version_length > kLongestVersion)
    return reject("bad version text length");
  const auto version = head.Text(*version_length);
  if (!version) return reject("truncated version text");
  ZLOG_INFO("package \"%.*s\": %s", static_cast<int>(hostPath.size()), hostPath.data(), version->c_str());

  const auto count = head.Number();
  if (!count) return reject("truncated header");
  if (*count >= kLargest || std::int64_t{*count} * kSmallestRow > head.remaining())
    return reject("entry count does not fit the file");
  std::vector<Row> rows(*count);
  for (Row& row : rows) {
    auto read = ReadRow(head);
    if (!read) return reject("the entry table is cut short");
    row = std::move(*read);
  }

  const std::int64_t data = file_size - head.remaining();
  auto package = std::make_unique<WPPkgFs>();
  package->path_ = hostPath;
  for (Row& row : rows) {
    if (row.name.empty() || row.offset >= kLargest || row.size >= kLargest ||
        data + row.offset + row.size > file_size) {
      ZLOG_ERROR("package entry \"%s\" lies outside the file, skipped", row.name.c_str());
      continue;
    }
    const auto index = static_cast<std::int64_t>(package->entries_.size());
    package->entries_.push_back({data + row.offset, row.size});
    package->folded_.try_emplace(Folded(row.name), index);
    package->exact_.try_emplace(std::move(row.name), index);
  }
  return package;
}

std::int64_t WPPkgFs::Find(std::string_view path) const {
  if (path.size() < 2 || path.front() != '/') return -1;
  const std::string_view name = path.substr(1);
  if (const auto found = exact_.find(name); found != exact_.end()) return found->second;
  const auto found = folded_.find(Folded(name));
  return found != folded_.end() ? found->second : -1;
}

std::string WPPkgFs::Stamp(std::string_view path) const {
  const std::int64_t index = Find(path);
  const std::string archive = index < 0 ? std::string() : FileStamp(path_);
  return archive.empty() ? archive : archive + std::to_string(index);
}

std::shared_ptr<IBinaryStream> WPPkgFs::Open(std::string_view path) {
  const std::int64_t index = Find(path);
  if (index < 0) return nullptr;
  auto file = t_CreateCBinaryStream<IBinaryStream>(path_, "rb");
  if (!file) return nullptr;
  const Entry& entry = entries_[index];
  return std::make_shared<LimitedBinaryStream>(std::move(file), entry.offset, entry.offset + entry.size);
}

}  // namespace zadaradud::fs
