#include "Looper/Message.h"

#include <tuple>

#include "Looper/Looper.h"

namespace zadaradud::looper {

Message::Message(std::uint32_t what, const std::shared_ptr<Handler>& target) : what_(what) { setTarget(target); }

std::shared_ptr<Message> Message::create() { return std::make_shared<Message>(); }

std::shared_ptr<Message> Message::create(std::uint32_t what, const std::shared_ptr<Handler>& target) {
  return std::make_shared<Message>(what, target);
}

void Message::setTarget(const std::shared_ptr<Handler>& target) {
  target_ = target;
  std::tie(target_id_, looper_) = target ? target->binding() : std::pair<int, std::weak_ptr<Looper>>();
}

int Message::post() {
  const std::shared_ptr<Looper> looper = looper_.lock();
  if (!looper || target_id_ == 0) return kNotPosted;
  looper->post(shared_from_this());
  return 0;
}

Message::Value& Message::Field(std::string_view key) {
  for (auto& [name, value] : fields_)
    if (name == key) return value;
  return fields_.emplace_back(key, Value()).second;
}

}  // namespace zadaradud::looper
