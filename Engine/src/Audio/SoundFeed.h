// Keeps the next moments of a playlist decoded, on a thread of its own that sleeps while nobody takes any.
#pragma once

#include <semaphore.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <thread>

#include "Audio/Playlist.h"
#include "Audio/Ring.h"

namespace zadaradud::sound {

// A "take" is one run from the start of the playlist. They are numbered, and a rewind asks for the next one.
class SoundFeed {
 public:
  explicit SoundFeed(std::unique_ptr<Playlist> playlist);
  ~SoundFeed();

  void start();
  void askForTake(std::uint32_t take);  // any thread
  std::atomic<bool> shuffled = false;

  // For the device's thread: none of these waits, locks or allocates.
  bool joinTake(std::uint32_t take);       // drops what is left of the takes before; false until this one has begun
  std::span<const float> samples() const;  // of the current piece; not always all that are there
  void consume(std::size_t count);
  bool atEndOfPiece() const;
  void goToNextPiece();
  bool exhausted() const;  // no file can be played any more
  bool full() const;       // as far ahead as it gets before more is taken

 private:
  static constexpr std::size_t kSamples = 1 << 16, kPieces = 256;

  void run();
  void beginTake(std::uint32_t take);
  void wakeIfLow();

  const std::unique_ptr<Playlist> playlist_;
  Ring<float, kSamples> samples_;
  Ring<std::uint64_t, kPieces> pieceEnds_;  // places in samples_
  std::atomic<std::uint32_t> askedTake_ = 0, begunTake_ = 0;
  std::atomic<std::uint64_t> takeSample_ = 0, takePiece_ = 0;  // where the begun take starts in the two rings
  std::uint32_t joinedTake_ = 0;
  std::atomic<bool> sleeps_ = false, dry_ = false, quit_ = false;
  sem_t wake_;
  std::thread thread_;
};

}  // namespace zadaradud::sound
