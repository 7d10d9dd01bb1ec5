#include "Audio/SoundFeed.h"

#include <utility>
#include <vector>

#include "Platform/Audio/Output.h"
#include "Platform/Dispatch/Threads.h"
#include "Utils/Log.h"

namespace zadaradud::sound {

SoundFeed::SoundFeed(std::unique_ptr<Playlist> playlist) : playlist_(std::move(playlist)) { sem_init(&wake_, 0, 0); }

SoundFeed::~SoundFeed() {
  quit_ = true;
  sem_post(&wake_);
  if (thread_.joinable()) thread_.join();
  sem_destroy(&wake_);
}

void SoundFeed::start() {
  thread_ = std::thread([this, scope = ZadaradudLogScope()] {
    dispatch::setThreadName("sound decoder");
    SetZadaradudLogScope(scope);
    run();
  });
}

void SoundFeed::run() {
  std::vector<float> block;
  std::span<const float> waiting;
  while (!quit_) {
    if (const std::uint32_t take = askedTake_; take != begunTake_) {
      waiting = {};
      beginTake(take);
    }
    waiting = waiting.subspan(samples_.write(waiting));
    if (waiting.empty() && playlist_->empty()) dry_ = true;
    if (!waiting.empty() || dry_ || pieceEnds_.size() == kPieces) {
      sleeps_ = true;
      sem_wait(&wake_);
      sleeps_ = false;
      continue;
    }
    block.clear();
    if (const std::optional<std::size_t> toCome = playlist_->decode(shuffled, block)) {
      const std::uint64_t end = samples_.written() + block.size() + *toCome * speaker::kChannels;
      pieceEnds_.write({&end, 1});
    }
    waiting = block;
  }
}

void SoundFeed::beginTake(std::uint32_t take) {
  playlist_->rewind();
  takeSample_ = samples_.written();
  takePiece_ = pieceEnds_.written();
  begunTake_ = take;
}

void SoundFeed::askForTake(std::uint32_t take) {
  askedTake_ = take;
  sem_post(&wake_);
}

bool SoundFeed::joinTake(std::uint32_t take) {
  if (begunTake_ != take) return false;
  if (std::exchange(joinedTake_, take) != take) {
    samples_.dropUpTo(takeSample_);
    pieceEnds_.dropUpTo(takePiece_);
  }
  wakeIfLow();
  return true;
}

std::span<const float> SoundFeed::samples() const {
  const std::span<const float> ready = samples_.front();  // first: an end is written before the samples up to it
  const std::span<const std::uint64_t> ends = pieceEnds_.front();
  if (ends.empty()) return ready;
  return ready.first(std::min<std::uint64_t>(ready.size(), ends[0] - std::min(ends[0], samples_.read())));
}

void SoundFeed::consume(std::size_t count) {
  samples_.dropUpTo(samples_.read() + count);
  wakeIfLow();
}

bool SoundFeed::atEndOfPiece() const { return pieceEnds_.size() != 0 && pieceEnds_.front()[0] <= samples_.read(); }

void SoundFeed::goToNextPiece() { pieceEnds_.dropUpTo(pieceEnds_.read() + 1); }

bool SoundFeed::exhausted() const { return dry_ && samples_.size() == 0; }

bool SoundFeed::full() const { return dry_ || samples_.size() >= kSamples / 2 || pieceEnds_.size() == kPieces; }

void SoundFeed::wakeIfLow() {
  if (!full() && sleeps_.exchange(false)) sem_post(&wake_);
}

}  // namespace zadaradud::sound
