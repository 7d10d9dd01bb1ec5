// Byte streams with a position, as every reader of wallpaper files takes them. One owner, one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace zadaradud::fs {

class IBinaryStream {
 public:
  IBinaryStream() = default;
  IBinaryStream(const IBinaryStream&) = delete;
  IBinaryStream& operator=(const IBinaryStream&) = delete;
  virtual ~IBinaryStream() = default;

  // The number of bytes read, fewer than `count` only at the end or on failure.
  virtual std::size_t Read(void* buffer, std::size_t count) = 0;
  // One line as fgets reads it; null at the end.
  virtual char* Gets(char* buffer, std::size_t size) = 0;

  virtual std::int64_t Tell() const = 0;  // negative on failure
  virtual std::int64_t Size() const = 0;  // 0 on failure

  // Any position from 0 to Size() can be reached; a refused seek leaves the position as it was.
  virtual bool SeekSet(std::int64_t offset) = 0;
  virtual bool SeekCur(std::int64_t offset) = 0;
  virtual bool SeekEnd(std::int64_t offset) = 0;

  // Everything from the position to the end.
  std::string ReadAllStr();

 protected:
  virtual bool Write_impl(const void* data, std::size_t count) = 0;
};

class IBinaryStreamW : public IBinaryStream {
 public:
  // True when all of it was written.
  bool Write(const void* data, std::size_t count) { return Write_impl(data, count); }
};

}  // namespace zadaradud::fs
