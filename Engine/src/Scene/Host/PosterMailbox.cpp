#include "Scene/Host/PosterMailbox.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "Platform/Dispatch/MainQueue.h"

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

// Nothing cut short, written longer than it has to be, or beyond what UTF-16 can say.
bool IsValidUtf8(std::string_view text) {
  for (std::size_t i = 0; i < text.size();) {
    const auto first = static_cast<unsigned char>(text[i]);
    const int length = std::countl_one(first);
    ++i;
    if (length == 0) continue;
    if (length == 1 || length > 4) return false;
    char32_t letter = first & (0x7F >> length);
    for (int more = 1; more < length; ++more, ++i) {
      if (i == text.size() || (text[i] & 0xC0) != 0x80) return false;
      letter = letter << 6 | (text[i] & 0x3F);
    }
    const char32_t least = length == 2 ? 0x80 : length == 3 ? 0x800 : 0x10000;
    if (letter < least || letter > 0x10FFFF || (letter >= 0xD800 && letter <= 0xDFFF)) return false;
  }
  return true;
}

}  // namespace

PosterMailbox::PosterMailbox(const gpu::Ref<gpu::Layer>& layer, std::function<Clock::time_point()> clock)
    : clock_(std::move(clock)), layer_(layer) {}

void PosterMailbox::start() {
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
  Attempt attempt;
  {
    const std::lock_guard lock(mutex_);
    std::erase_if(attempts_, [this](const Attempt& old) { return old.request <= answered_; });
    if (attempts_.empty()) return;
    attempt = std::move(attempts_.front());
    attempts_.pop_front();
    answered_ = std::max(answered_, attempt.request);
  }
  dispatch::NotificationInfo info{{"pixels", std::vector<std::byte>(pixels.begin(), pixels.end())},
                                  {"width", static_cast<double>(width)},
                                  {"height", static_cast<double>(height)},
                                  {"bgra", bgra ? 1.0 : 0.0},
                                  {"context", IsValidUtf8(attempt.context) ? std::move(attempt.context) : ""}};
  dispatch::mainQueue().post([weak = layer_, info = std::move(info)] {
    if (const auto layer = weak.lock()) dispatch::notificationCentre().post(kDesktopPosterReady, layer.get(), info);
  });
}

void PosterMailbox::setTrigger(std::function<void()> trigger) {
  const std::lock_guard lock(triggerMutex_);
  trigger_.swap(trigger);
}

}  // namespace zadaradud
