#include "Scene/Parse/Models/MdlFile.h"

#include <array>
#include <cstdarg>
#include <cstdio>
#include <new>

#include "Fs/IBinaryStream.h"
#include "Utils/Log.h"

namespace zadaradud {

namespace {

std::array<char, 512> Format(const char* format, va_list values) {
  std::array<char, 512> text{};
  std::vsnprintf(text.data(), text.size(), format, values);
  return text;
}

}  // namespace

bool MdlFile::Load(const fs::VFS& vfs) {
  const auto stream = vfs.Open("/assets/" + path_);
  if (!stream) return Refuse(" could not be opened");
  const std::int64_t size = stream->Size();
  if (size < 0) return Refuse(" has no readable size");
  size_ = static_cast<std::size_t>(size);
  bytes_.reset(new (std::nothrow) std::byte[size_]);
  return (bytes_ && stream->Read(bytes_.get(), size_) == size_) || Refuse(" could not be read");
}

bool MdlFile::Refuse(const char* format, ...) const {
  va_list values;
  va_start(values, format);
  ZLOG_ERROR("model %s%s", path_.c_str(), Format(format, values).data());
  va_end(values);
  return false;
}

void MdlFile::Note(const char* format, ...) const {
  va_list values;
  va_start(values, format);
  ZLOG_INFO("model %s%s", path_.c_str(), Format(format, values).data());
  va_end(values);
}

MdlStamp LookAtStamp(std::span<const std::byte> file, std::size_t position, std::string_view letters, int& version) {
  MdlCursor cursor(file, position, file.size());
  const std::byte* const found = cursor.Take(letters.size());
  if (!found || std::memcmp(found, letters.data(), letters.size()) != 0) return MdlStamp::Absent;
  int number = 0;
  for (int i = 0; i < 4; ++i) {
    const auto digit = cursor.Read<char>();
    if (digit < '0' || digit > '9') return MdlStamp::Unreadable;
    number = number * 10 + (digit - '0');
  }
  if (cursor.Read<char>() != 0 || !cursor.ok()) return MdlStamp::Unreadable;
  version = number;
  return MdlStamp::Readable;
}

}  // namespace zadaradud
