// Clips for tests, made by ffmpeg while they run, and what ffmpeg says of them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Media/ByteSource.h"
#include "Utils/TestCommands.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

// The quickest settings that still reorder pictures, where the codec can.
inline const std::string kH264 = " -c:v libx264 -preset veryfast -bf 2 -b_strategy 0 ";
inline const std::string kHevc = " -c:v libx265 -preset ultrafast -x265-params log-level=none:pools=1 ";
inline const std::string kVp9 = " -c:v libvpx-vp9 -deadline realtime -cpu-used 8 ";
inline const std::string kAv1 = " -c:v libaom-av1 -usage realtime -cpu-used 8 ";

inline std::string Ffmpeg(const std::string& arguments) { return OutputOf("ffmpeg -nostdin -v error -y " + arguments); }

// An input of a moving test picture, 25 a second.
inline std::string TestPictures(double seconds = 1, const std::string& size = "64x64") {
  return " -f lavfi -i testsrc2=r=25:s=" + size + ":d=" + std::to_string(seconds) + " ";
}

// An input whose picture number n is a grey of code 16 + 4 n, ten a second.
inline std::string NumberedPictures(int count) {
  return " -f lavfi -i 'color=r=10:s=64x64,format=yuv420p,geq=16+4*N:128:128,trim=end_frame=" + std::to_string(count) +
         "' ";
}

// Of a copy that players are to turn clockwise. Newer versions of ffmpeg want to hear of that before the file.
inline std::string Turned(const std::string& clip, int degrees) {
  static const bool isNew = Ffmpeg("-h full").find("-display_rotation") != std::string::npos;
  const std::string angle = std::to_string(degrees), copy = "-i " + clip + " -c copy ";
  return isNew ? "-display_rotation -" + angle + " " + copy : copy + "-metadata:s:v rotate=" + angle;
}

class ClipFolder : public TemporaryFolder {
 public:
  // Answers the path. The name's ending chooses the container.
  std::string Make(const std::string& name, const std::string& arguments) const {
    const std::filesystem::path file = path() / name;
    std::filesystem::create_directories(file.parent_path());
    Ffmpeg(arguments + " -threads 1 " + file.string());
    return file;
  }
};

inline std::vector<std::uint8_t> BytesOf(std::string_view text) { return {text.begin(), text.end()}; }
inline std::shared_ptr<media::ByteSource> SourceOf(std::string_view bytes) {
  return media::MakeMemoryByteSource(BytesOf(bytes));
}

inline std::string BigEndianBytes(std::uint64_t value, int count) {
  std::string bytes;
  while (count--) bytes += static_cast<char>(value >> 8 * count);
  return bytes;
}

}  // namespace zadaradud::testing
