#include "Scene/Parse/Textures/PicturesAhead.h"

#include <algorithm>
#include <utility>

#include "Platform/Dispatch/Threads.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::size_t kMostHeld = 4;

std::size_t ThreadCount(std::size_t pictures) {
  const std::size_t half = std::max(std::thread::hardware_concurrency() / 2, 1u);
  return std::min({half, pictures, kMostHeld});
}

}  // namespace

PicturesAhead::PicturesAhead(std::vector<std::string> names, Read read) : read_(std::move(read)) {
  for (std::string& name : names) pictures_.push_back({.name = std::move(name), .image = nullptr});
  for (std::size_t i = ThreadCount(pictures_.size()); i > 0; --i)
    threads_.emplace_back([this, scope = ZadaradudLogScope()] {
      dispatch::setThreadName("picture reader");
      SetZadaradudLogScope(scope);
      work();
    });
}

PicturesAhead::~PicturesAhead() {
  {
    const std::lock_guard lock(mutex_);
    over_ = true;
  }
  changed_.notify_all();
  threads_.clear();
}

std::optional<std::shared_ptr<Image>> PicturesAhead::take(std::string_view name) {
  std::unique_lock lock(mutex_);
  const auto picture = std::ranges::find(pictures_, name, &Picture::name);
  if (picture == pictures_.end()) return std::nullopt;
  changed_.wait(lock, [&] { return picture->state != State::Reading; });
  if (std::exchange(picture->state, State::Gone) != State::Ready) return std::nullopt;
  --held_;
  changed_.notify_all();
  return std::move(picture->image);
}

void PicturesAhead::work() {
  std::unique_lock lock(mutex_);
  for (;;) {
    Picture* picture = nullptr;
    changed_.wait(lock, [&] { return over_ || (held_ < kMostHeld && (picture = nextLocked())); });
    if (over_) return;
    picture->state = State::Reading;
    ++held_;
    lock.unlock();
    std::shared_ptr<Image> image;
    State state = State::Ready;
    try {
      image = read_(picture->name);
    } catch (...) {
      state = State::Gone;  // whoever asks for the picture reads it again, and learns why that fails
    }
    lock.lock();
    picture->image = std::move(image);
    picture->state = state;
    if (state == State::Gone) --held_;
    changed_.notify_all();
  }
}

PicturesAhead::Picture* PicturesAhead::nextLocked() {
  const auto next = std::ranges::find(pictures_, State::Waiting, &Picture::state);
  return next == pictures_.end() ? nullptr : &*next;
}

}  // namespace zadaradud
