// The size of a PNG, JPEG, GIF, BMP or TGA file, without decoding it.
#pragma once

#include <cstdint>
#include <span>

#include "Fs/IBinaryStream.h"
#include "Scene/Parse/Textures/TexFrameTable.h"

namespace zadaradud {

// As it stands upright. Zeros when it can't be told, and for a JPEG that the decoder must not see (JpegTables.h).
PictureSize MeasurePicture(std::span<const std::uint8_t> bytes);

// Reads only the beginning of the stream as a rule, and leaves it anywhere.
PictureSize MeasurePicture(fs::IBinaryStream& stream);

}  // namespace zadaradud
