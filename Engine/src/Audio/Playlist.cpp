#include "Audio/Playlist.h"

#include <cmath>
#include <utility>

#include "Audio/Decoding/SoundFile.h"
#include "Platform/Audio/Output.h"
#include "Utils/Log.h"
#include "Utils/Random.h"

namespace zadaradud::sound {
namespace {

constexpr std::size_t kBlockFrames = 4096;

// A file of floats may hold anything, and what is no number would spread through the resampler and the mix.
std::size_t ReadBlock(PcmDecoder& decoder, std::vector<float>& block) {
  const std::size_t channels = decoder.format().channels;
  block.resize(kBlockFrames * channels);
  const std::size_t frames = decoder.read(block.data(), kBlockFrames);
  block.resize(frames * channels);
  for (float& sample : block) sample = std::abs(sample) <= 1000 ? sample : 0;
  return frames;
}

}  // namespace

Playlist::Playlist() : resampler_({speaker::kChannels, speaker::kRate}) {}

void Playlist::add(std::string path, std::shared_ptr<fs::IBinaryStream> file) {
  Piece piece{std::move(path), std::move(file)};
  std::string error;
  const std::unique_ptr<PcmDecoder> decoder = OpenSoundFile(piece.file, &error);
  if (!decoder) return complain(piece, error);
  const std::size_t frames = ReadBlock(*decoder, block_);
  if (decoder->failed()) complain(piece, decoder->failure());
  if (frames == 0) return complain(piece, "the file holds no sound");
  piece.format = decoder->format();
  if (frames < kBlockFrames) {
    piece.samples = block_;
    piece.file.reset();
  }
  pieces_.push_back(std::move(piece));
}

void Playlist::rewind() {
  decoder_.reset();
  resampler_.reset();
  current_.reset();
  next_ = 0;
}

std::optional<std::size_t> Playlist::decode(bool shuffled, std::vector<float>& out) {
  if (!current_)
    current_ = shuffled ? static_cast<std::size_t>(Random::pick(0, static_cast<int>(pieces_.size()) - 1))
                        : next_ % pieces_.size();
  Piece& piece = pieces_[*current_];
  if (decodePiece(piece, out)) return std::nullopt;

  next_ = *current_;
  if (piece.file || !piece.samples.empty())
    ++next_;
  else
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(next_));
  decoder_.reset();
  current_.reset();
  if (pieces_.empty()) resampler_.flush(out);
  return resampler_.heldBack();
}

bool Playlist::decodePiece(Piece& piece, std::vector<float>& out) {
  if (!piece.file) {
    resampler_.convert(piece.format, piece.samples.data(), piece.samples.size() / piece.format.channels, out);
    return false;
  }
  const bool begins = !decoder_;
  std::string error = "the file holds no sound";
  if (begins) decoder_ = OpenSoundFile(piece.file, &error);
  const std::size_t frames = decoder_ ? ReadBlock(*decoder_, block_) : 0;
  if (frames != 0 && resampler_.convert(decoder_->format(), block_.data(), frames, out)) return true;
  if (decoder_ && decoder_->failed()) complain(piece, decoder_->failure());
  if (begins) {  // it has changed on the disk, and would only spin
    complain(piece, error);
    piece.file.reset();
  }
  return false;
}

void Playlist::complain(Piece& piece, const std::string& reason) {
  if (!std::exchange(piece.complainedOf, true)) ZLOG_ERROR("sound \"%s\": %s", piece.path.c_str(), reason.c_str());
}

}  // namespace zadaradud::sound
