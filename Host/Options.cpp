#include "Options.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string_view>

namespace host {

const char* const kHelp =
    R"(zorvane [WALLPAPER]                     plays a wallpaper in a window; without a display it writes a picture
zorvane snapshot WALLPAPER PICTURE.png  writes a picture of a wallpaper

A wallpaper is a folder, its project.json, its scene.json or a .pkg. Without one, the example plays.

  --size WIDTHxHEIGHT    of the window (1280x720) or of the picture (1920x1080)
  --after SECONDS        on the clock, from the first frame until the picture is taken (0)
  --assets FOLDER        shared assets to use in place of ours
  --property NAME=VALUE  sets a property of the wallpaper at the start; may be given several times
                         a number, on or off, a colour as "0 0.5 1", an option, a text, or the absolute path of a picture
  --fps NUMBER           frames a second at most (30); below 4 the wallpaper plays slower
  --scaling MODE         own, stretch, fit, fill (the default) or backdrop
  --mute                 plays without sound
)";

namespace {

template <class Number>
bool Read(std::string_view text, Number& out) {
  const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), out);
  return problem == std::errc() && end == text.data() + text.size();
}

bool ReadSize(std::string_view text, std::optional<Size>& out) {
  constexpr std::uint32_t kLargest = 16384;
  const std::size_t cross = text.find('x');
  Size size;
  if (cross == text.npos || !Read(text.substr(0, cross), size.width) || !Read(text.substr(cross + 1), size.height))
    return false;
  if (size.width < 1 || size.height < 1 || size.width > kLargest || size.height > kLargest) return false;
  out = size;
  return true;
}

bool ReadSeconds(std::string_view text, std::chrono::duration<double>& out) {
  constexpr double kLongest = 86400;
  double seconds = 0;
  if (!Read(text, seconds) || !(seconds >= 0 && seconds <= kLongest)) return false;
  out = std::chrono::duration<double>(seconds);
  return true;
}

bool ReadProperty(const std::string& text, std::vector<std::pair<std::string, std::string>>& out) {
  const std::size_t equals = text.find('=');
  if (equals == text.npos || equals == 0) return false;
  out.emplace_back(text.substr(0, equals), text.substr(equals + 1));
  return true;
}

bool ReadScaling(std::string_view text, std::int32_t& out) {
  constexpr std::array<std::string_view, 5> kModes{"own", "stretch", "fit", "fill", "backdrop"};
  const auto mode = std::find(kModes.begin(), kModes.end(), text);
  if (mode == kModes.end()) return false;
  out = static_cast<std::int32_t>(mode - kModes.begin());
  return true;
}

bool ReadSetting(const std::string& name, const std::string& value, Options& options) {
  if (name == "--size") return ReadSize(value, options.size);
  if (name == "--after") return ReadSeconds(value, options.after);
  if (name == "--assets") return !(options.assets = value).empty();
  if (name == "--property") return ReadProperty(value, options.properties);
  if (name == "--fps") return Read(value, options.fps) && options.fps > 0;
  return ReadScaling(value, options.scaling);
}

bool TakesValue(std::string_view name) {
  return name == "--size" || name == "--after" || name == "--assets" || name == "--property" || name == "--fps" ||
         name == "--scaling";
}

}  // namespace

std::optional<Options> ReadOptions(int count, char** words, std::string& error) {
  Options options;
  options.assets = ZORVANE_ASSETS;
  std::vector<std::string> names;
  const auto refuse = [&](std::string reason) {
    error = std::move(reason);
    return std::nullopt;
  };
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    if (word == "--help" || word == "-h") {
      options.help = true;
    } else if (word == "--mute") {
      options.mute = true;
    } else if (TakesValue(word)) {
      if (i + 1 == count) return refuse(word + " needs a value");
      const std::string value = words[++i];
      if (!ReadSetting(word, value, options)) return refuse("\"" + value + "\" makes no sense for " + word);
    } else if (word.size() > 1 && word.front() == '-') {
      return refuse("there is no option " + word);
    } else {
      names.push_back(word);
    }
  }
  if (options.help) return options;

  const bool snapshot = !names.empty() && names.front() == "snapshot";
  if (snapshot) {
    if (names.size() != 3 || names[2].empty()) return refuse("snapshot needs a wallpaper and the name of a picture");
    options.wallpaper = names[1];
    options.pictureFile = names[2];
  } else {
    if (names.size() > 1) return refuse("one wallpaper at a time");
    options.wallpaper = names.empty() ? ZORVANE_EXAMPLE : names.front();
  }
  return options;
}

}  // namespace host
