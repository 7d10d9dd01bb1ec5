#include "Platform/Dispatch/NotificationCentre.h"

namespace dispatch {

struct NotificationCentre::Observation::Observer {
  std::string name;
  const void* sender;
  Handler handler;
  // Held while the handler runs; recursive, so that a handler may end its own observation or post again.
  std::recursive_mutex running;
  bool active = true;
};

NotificationCentre::Observation& NotificationCentre::Observation::operator=(Observation&& other) noexcept {
  if (this != &other) {
    reset();
    observer_ = std::move(other.observer_);
  }
  return *this;
}

void NotificationCentre::Observation::reset() {
  if (!observer_) return;
  const auto observer = std::move(observer_);
  std::lock_guard lock(observer->running);
  observer->active = false;
}

NotificationCentre::Observation NotificationCentre::observe(std::string name, const void* sender, Handler handler) {
  Observation observation;
  observation.observer_ = std::make_shared<Observation::Observer>();
  observation.observer_->name = std::move(name);
  observation.observer_->sender = sender;
  observation.observer_->handler = std::move(handler);
  std::lock_guard lock(mutex_);
  std::erase_if(observers_, [](const auto& gone) { return gone.expired(); });
  observers_.push_back(observation.observer_);
  return observation;
}

void NotificationCentre::post(std::string_view name, const void* sender, const NotificationInfo& info) {
  std::vector<std::shared_ptr<Observation::Observer>> called;
  {
    std::lock_guard lock(mutex_);
    for (const auto& weak : observers_) {
      auto observer = weak.lock();
      if (observer && observer->name == name && (!observer->sender || observer->sender == sender)) {
        called.push_back(std::move(observer));
      }
    }
  }
  for (const auto& observer : called) {
    std::lock_guard lock(observer->running);
    if (observer->active) observer->handler({name, sender, info});
  }
}

NotificationCentre& notificationCentre() {
  static NotificationCentre& centre = *new NotificationCentre;
  return centre;
}

}  // namespace dispatch
