#include "Platform/Media/Attachments.h"

namespace media {
namespace {

struct CodePoint {
  unsigned code;
  std::string_view primaries, transfer, matrix;
};

constexpr CodePoint kCodePoints[] = {
    {1, kItu709, kItu709, kItu709},
    {5, "EBU_3213", "", kItu601},
    {6, "SMPTE_C", kItu709, kItu601},
    {7, "SMPTE_C", kSmpte240, kSmpte240},
    {8, "", "Linear", ""},
    {9, kItu2020, "", kItu2020},
    {10, "", "", kItu2020},
    {11, "DCI_P3", "", ""},
    {12, kP3D65, "", ""},
    {14, "", kItu709, ""},
    {15, "", kItu709, ""},
    {16, "", kPq, ""},
    {18, "", kHlg, ""},
};

template <class Value>
const Value* find(const Attachments& attachments, std::string_view key) {
  const auto found = attachments.find(key);
  return found == attachments.end() ? nullptr : std::get_if<Value>(&found->second);
}

}  // namespace

void addColourAttachments(Attachments& attachments, unsigned primaries, unsigned transfer, unsigned matrix) {
  const auto add = [&](std::string_view key, std::string_view name) {
    if (!name.empty() && !attachments.contains(key)) attachments.emplace(key, std::string(name));
  };
  for (const CodePoint& point : kCodePoints) {
    if (point.code == primaries) add(kColorPrimariesKey, point.primaries);
    if (point.code == transfer) add(kTransferFunctionKey, point.transfer);
    if (point.code == matrix) add(kYCbCrMatrixKey, point.matrix);
  }
}

std::string_view attachedText(const Attachments& attachments, std::string_view key) {
  const auto* const text = find<std::string>(attachments, key);
  return text ? std::string_view(*text) : "";
}

uint32_t attachedNumber(const Attachments& attachments, std::string_view key, size_t offset, size_t bytes) {
  const auto* const data = find<std::vector<std::byte>>(attachments, key);
  if (!data || data->size() < offset + bytes) return 0;
  uint32_t number = 0;
  for (size_t i = offset; i < offset + bytes; ++i) number = number << 8 | uint32_t((*data)[i]);
  return number;
}

}  // namespace media
