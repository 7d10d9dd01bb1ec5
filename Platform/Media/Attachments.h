// The colour facts that travel with a format and with every picture decoded from it.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/Gpu/PixelBuffer.h"

namespace media {

using Attachments = decltype(PixelBuffer::attachments);

// Texts.
inline constexpr std::string_view kColorPrimariesKey = "ColorPrimaries";
inline constexpr std::string_view kTransferFunctionKey = "TransferFunction";
inline constexpr std::string_view kYCbCrMatrixKey = "YCbCrMatrix";
// Bytes, laid out as in the messages of HEVC.
inline constexpr std::string_view kContentLightLevelKey = "ContentLightLevelInfo";
inline constexpr std::string_view kMasteringDisplayKey = "MasteringDisplayColorVolume";

inline constexpr std::string_view kItu601 = "ITU_R_601_4", kItu709 = "ITU_R_709_2", kItu2020 = "ITU_R_2020",
                                  kSmpte240 = "SMPTE_240M_1995", kP3D65 = "P3_D65", kPq = "SMPTE_ST_2084_PQ",
                                  kHlg = "ITU_R_2100_HLG";

// Adds what the code points of H.273 name, where nothing is said yet. A code without a name adds nothing.
void addColourAttachments(Attachments& attachments, unsigned primaries, unsigned transfer, unsigned matrix);

// Empty and 0 for what is not there.
std::string_view attachedText(const Attachments& attachments, std::string_view key);
uint32_t attachedNumber(const Attachments& attachments, std::string_view key, size_t offset, size_t bytes);

}  // namespace media
