// The files of one sound object, decoded one after the other without end, in the format of the output.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Audio/Decoding/PcmDecoder.h"
#include "Audio/Decoding/Resampler.h"
#include "Fs/IBinaryStream.h"

namespace zadaradud::sound {

// Filled by the parser, then used by the decode thread of its stream alone. A file at fault costs one line in the log.
class Playlist {
 public:
  Playlist();

  // Keeps the file open, unless it holds no sound.
  void add(std::string path, std::shared_ptr<fs::IBinaryStream> file);
  bool empty() const { return pieces_.empty(); }

  void rewind();
  // Appends the next few thousand frames. Where a piece ends, it answers how many of that piece's frames are still to
  // come with the next call: the resampler runs on from piece to piece, or a loop would click.
  std::optional<std::size_t> decode(bool shuffled, std::vector<float>& out);

 private:
  struct Piece {
    std::string path;
    std::shared_ptr<fs::IBinaryStream> file;  // null for a short piece, which is not worth opening again and again
    PcmFormat format;
    std::vector<float> samples;  // of a short piece
    bool complainedOf = false;
  };

  bool decodePiece(Piece& piece, std::vector<float>& out);  // false at its end
  static void complain(Piece& piece, const std::string& reason);

  std::vector<Piece> pieces_;
  std::optional<std::size_t> current_;
  std::size_t next_ = 0;
  std::unique_ptr<PcmDecoder> decoder_;
  Resampler resampler_;
  std::vector<float> block_;
};

}  // namespace zadaradud::sound
