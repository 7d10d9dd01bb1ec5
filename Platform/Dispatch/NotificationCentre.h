// Named notifications between parts of the process that do not know each other.
#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace dispatch {

using NotificationValue = std::variant<double, std::string, std::vector<std::byte>>;
using NotificationInfo = std::map<std::string, NotificationValue, std::less<>>;

struct Notification {
  std::string_view name;
  const void* sender = nullptr;  // identity only, never followed
  const NotificationInfo& info;
};

class NotificationCentre {
 public:
  using Handler = std::function<void(const Notification&)>;

  // Keeps an observer registered. Letting it go waits for a call of the handler that runs on another thread, so
  // the handler's captures may be destroyed right after; from within the handler itself it does not wait.
  class Observation {
   public:
    Observation() = default;
    Observation(Observation&&) = default;
    Observation& operator=(Observation&& other) noexcept;
    ~Observation() { reset(); }
    void reset();

   private:
    friend class NotificationCentre;
    struct Observer;
    std::shared_ptr<Observer> observer_;
  };

  // Calls `handler` for each notification of that name from `sender`, or from anyone when it is null.
  [[nodiscard]] Observation observe(std::string name, const void* sender, Handler handler);

  // Calls the observers one after another, on this thread, in the order in which they registered.
  void post(std::string_view name, const void* sender = nullptr, const NotificationInfo& info = {});

 private:
  std::mutex mutex_;
  std::vector<std::weak_ptr<Observation::Observer>> observers_;
};

// The centre that the whole process shares. It is never destroyed, so that late threads may still post.
NotificationCentre& notificationCentre();

}  // namespace dispatch
