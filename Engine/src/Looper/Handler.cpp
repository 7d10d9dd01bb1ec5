#include "Looper/Handler.h"

#include "Looper/Looper.h"

namespace zadaradud::looper {

int Handler::id() const { return binding().first; }
std::weak_ptr<Looper> Handler::getLooper() const { return binding().second; }

std::pair<int, std::weak_ptr<Looper>> Handler::binding() const {
  const std::lock_guard lock(mutex_);
  return {id_, looper_};
}

bool Handler::isBoundTo(const Looper* looper, int id) const {
  const auto [own_id, own_looper] = binding();
  return id != 0 && id == own_id && own_looper.lock().get() == looper;
}

bool Handler::setID(int id, std::weak_ptr<Looper> looper) {
  const std::lock_guard lock(mutex_);
  if (id_ != 0) return false;
  id_ = id;
  looper_ = std::move(looper);
  return true;
}

void Handler::clearID(int id) {
  const std::lock_guard lock(mutex_);
  if (id_ != id) return;
  id_ = 0;
  looper_.reset();
}

}  // namespace zadaradud::looper
