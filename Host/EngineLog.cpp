#include "EngineLog.h"

#include <algorithm>

#include "Terminal.h"

namespace host {
namespace {

constexpr std::string_view kNotLoaded = "scene not loaded, ", kConcerns = "the refusal concerns ";
constexpr std::string_view kNoScene = "the parse produced no scene", kJsonError = "parse error at ";

// What ends a wallpaper is told once, by whoever asks for its failure.
bool TellsOfTheEnd(std::string_view line) {
  return line.starts_with("metal render: ") || line.starts_with("scene cannot be drawn ");
}

// "line 1, column 21: unexpected ','", from the JSON library's much longer words.
std::string PlaceOfJsonError(std::string_view complaint) {
  complaint.remove_prefix(complaint.find(kJsonError) + kJsonError.size());
  const std::size_t colon = complaint.find(':'), dash = complaint.find(" - ");
  if (colon == complaint.npos || dash == complaint.npos) return std::string(complaint);
  return std::string(complaint.substr(0, colon + 1)).append(complaint.substr(dash + 2));
}

}  // namespace

void EngineLog::clear() {
  const std::lock_guard lock(mutex_);
  loadFailure_.clear();
  concerns_.clear();
  complaints_.clear();
  plays_ = false;
}

void EngineLog::hear(int level, std::string_view line) {
  const std::lock_guard lock(mutex_);
  if (line.starts_with(kConcerns)) {
    concerns_ = line.substr(kConcerns.size());
  } else if (level == 0 && !line.starts_with("the wallpaper has no property ")) {
    return;
  } else if (plays_) {
    if (!TellsOfTheEnd(line)) Tell(line);
  } else if (line.starts_with(kNotLoaded)) {
    loadFailure_ = explainLoad(std::string(line.substr(kNotLoaded.size())));
  } else {
    complaints_.emplace_back(line);
  }
}

void EngineLog::wallpaperPlays() {
  const std::lock_guard lock(mutex_);
  plays_ = true;
  for (const std::string& complaint : complaints_) Tell(complaint);
  complaints_.clear();
}

std::string EngineLog::loadFailure() const {
  const std::lock_guard lock(mutex_);
  return loadFailure_;
}

std::string EngineLog::explain(std::string refusal) const {
  const std::lock_guard lock(mutex_);
  return concerns_.empty() ? refusal : refusal + ": " + concerns_;
}

std::string EngineLog::explainLoad(std::string failure) const {
  if (failure.starts_with(kNoScene) && !complaints_.empty()) {
    const std::string* const json = findComplaint(kJsonError);
    return std::string(kNoScene) + ": " + concerns_ + ", " + (json ? PlaceOfJsonError(*json) : complaints_.back());
  }
  if (failure.starts_with("the scene file is missing or empty"))
    for (const std::string_view words : {"\" rejected: ", "can't open \""})
      if (const std::string* const reason = findComplaint(words)) return failure + " (" + *reason + ")";
  return failure;
}

const std::string* EngineLog::findComplaint(std::string_view words) const {
  const auto found = std::ranges::find_if(complaints_, [&](const auto& line) { return line.find(words) != line.npos; });
  return found == complaints_.end() ? nullptr : &*found;
}

}  // namespace host
