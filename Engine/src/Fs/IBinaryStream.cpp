#include "Fs/IBinaryStream.h"

namespace zadaradud::fs {

std::string IBinaryStream::ReadAllStr() {
  const std::int64_t remaining = Size() - Tell();
  if (remaining <= 0) return {};
  std::string text(static_cast<std::size_t>(remaining), '\0');
  text.resize(Read(text.data(), text.size()));
  return text;
}

}  // namespace zadaradud::fs
