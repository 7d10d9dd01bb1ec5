#include "Scene/Host/PosterMailbox.h"

#include <algorithm>
#include <utility>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/Utf8.h"

namespace zadaradud {
namespace {

constexpr std::size_t kLongestContext = 4096;  // UTF-16 units
constexpr std::size_t kMostAttempts = 4;
constexpr std::chrono::seconds kRetry{2};

std::size_t Utf16Length(std::string_view text) {
  std::size_t units = 0;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if ((byte & 0xC0) != 0x80) units += byte >= 0xF0 ? 2 : 1;
  }
  return units;
}

}  // namespace

PosterMailbox::PosterMailbox(const gpu::Ref<gpu::Layer>& layer, std::function<Clock::time_point()> clock)
    : clock_(std::move(clock)), layer_(layer) {}

void PosterMailbox::start(bool tooLarge) {
  if (tooLarge) answered_ = requested_;
  observation_ = dispatch::notificationCentre().observe(std::string(kRequestDesktopPoster), layer_.lock().get(),
                                                        [weak = weak_from_this()](const auto& notification) {
                                                          if (const auto self = weak.lock())
                                                            self->request(notification);
                                                        });
}

void PosterMailbox::request(const dispatch::Notification& notification) {
  std::string context;
  const auto given = notification.info.find("context");
  if (given != notification.info.end())
    if (const auto* text = std::get_if<std::string>(&given->second); text && Utf16Length(*text) <= kLongestContext)
      context = *text;
  {
    const std::lock_guard lock(mutex_);
    ++requested_;
    context_ = std::move(context);
  }
  pullTrigger();
}

void PosterMailbox::pullTrigger() {
  std::function<void()> trigger;
  {
    const std::lock_guard lock(triggerMutex_);
    trigger = trigger_;
  }
  if (trigger) trigger();
}

PosterMailbox::Clock::duration PosterMailbox::untilNextAttempt() const {
  if (attempts_.empty() || attempts_.back().request != requested_) return {};
  return attempts_.back().time + kRetry - clock_();
}

void PosterMailbox::askAgainIfWaiting() {
  {
    const std::lock_guard lock(mutex_);
    if (answered_ >= requested_) return;
    if (const Clock::duration wait = untilNextAttempt(); wait > Clock::duration::zero()) {
      if (!later_) later_ = std::make_unique<dispatch::SerialQueue>("poster retry");
      return later_->postAfter(wait, [this] { pullTrigger(); });
    }
  }
  pullTrigger();
}

bool PosterMailbox::wanted() {
  const std::lock_guard lock(mutex_);
  if (answered_ >= requested_ || untilNextAttempt() > Clock::duration::zero()) return false;
  attempts_.push_back({requested_, context_, clock_()});
  if (attempts_.size() > kMostAttempts) attempts_.pop_front();
  return true;
}

void PosterMailbox::ready(std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height, bool bgra) {
  if (layer_.expired()) return;
  {
    const std::lock_guard lock(mutex_);
    std::erase_if(attempts_, [this](const Attempt& old) { return old.request <= answered_; });
    if (attempts_.empty()) return;
    Attempt attempt = std::move(attempts_.front());
    attempts_.pop_front();
    answered_ = std::max(answered_, attempt.request);
    if (dispatch::asUtf8(attempt.context) != attempt.context) attempt.context.clear();
    answers_.push_back({{"pixels", std::vector<std::byte>(pixels.begin(), pixels.end())},
                        {"width", static_cast<double>(width)},
                        {"height", static_cast<double>(height)},
                        {"bgra", bgra ? 1.0 : 0.0},
                        {"context", std::move(attempt.context)}});
  }
  dispatch::mainQueue().post([weak = weak_from_this()] {
    if (const auto self = weak.lock()) self->handOn();
  });
}

void PosterMailbox::handOn() {
  std::vector<dispatch::NotificationInfo> answers;
  {
    const std::lock_guard lock(mutex_);
    answers.swap(answers_);
  }
  const auto layer = layer_.lock();
  for (const dispatch::NotificationInfo& answer : answers)
    if (layer) dispatch::notificationCentre().post(kDesktopPosterReady, layer.get(), answer);
}

void PosterMailbox::setTrigger(std::function<void()> trigger) {
  const std::lock_guard lock(triggerMutex_);
  trigger_.swap(trigger);
}

}  // namespace zadaradud
