// The engine tells in its log alone why it did not load a wallpaper, and what it leaves out of one that it plays. An
// author wants to hear the second too, but not beside a failure, which is told in one line.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace host {

// Any thread.
class EngineLog {
 public:
  void clear();
  void hear(int level, std::string_view line);
  // Tells what was held back, and from now on every complaint at once.
  void wallpaperPlays();

  std::string loadFailure() const;  // empty for none
  // The engine's reason for a refusal, with the object, id or size that it concerns.
  std::string explain(std::string refusal) const;

 private:
  std::string explainLoad(std::string failure) const;
  const std::string* findComplaint(std::string_view words) const;

  mutable std::mutex mutex_;
  std::string loadFailure_;
  std::string concerns_;
  std::vector<std::string> complaints_;  // while the wallpaper loads
  bool plays_ = false;
};

}  // namespace host
