#include "documents/RequestError.h"

#include "base/Text.h"

namespace xlat::request {

RequestError RequestError::not_utf8(std::size_t valid_prefix) {
  return {"request is not valid UTF-8 (valid up to byte " + std::to_string(valid_prefix) + ")"};
}

RequestError RequestError::malformed(std::string_view reason) {
  return {"json request parse failed: " + std::string(reason)};
}

RequestError RequestError::invalid(std::string_view reason) {
  return {"invalid shader request: " + std::string(reason)};
}

RequestError RequestError::empty_combo_name() { return invalid("combo name is empty"); }

RequestError RequestError::invalid_combo_name(std::string_view name) {
  return invalid("combo name " + text::quote(name) +
                 " is not an ASCII identifier (a letter or underscore, then letters, digits or underscores)");
}

RequestError RequestError::slot_out_of_range(unsigned slot) {
  return invalid("texture slot " + std::to_string(slot) + " is out of range (0 to 31)");
}

std::string RequestError::text() const { return text::sanitize(message); }

}  // namespace xlat::request
