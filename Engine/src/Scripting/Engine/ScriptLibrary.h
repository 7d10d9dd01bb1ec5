// The library that scripts program against, itself written as scripts (Library/). The engine runs script code through
// its entry points alone, and it reaches the engine through the natives alone (Natives/).
#pragma once

#include <array>
#include <cstddef>
#include <string_view>

namespace zadaradud {

// Both end with a zero byte. The first publishes the vector and matrix classes. The value of the second is a function
// that takes the natives and gives the entry points.
extern const std::string_view kVectorBootstrap;
extern const std::string_view kScriptLibrary;

enum class LibFn {
  HostUpdate,
  SetProps,
  Make,
  Evaluate,
  RunUpdateListeners,
  CursorEvent,
  AnimationEvent,
  MediaJson,
  MediaThumbnail,
  ResizeProgram,
  ApplyProps,
  DestroyProgram,
  NotifyEnded,
  NoticeLanguage,
  ResetTransient,
  RunInit,
  UserNotices,
  NotifyVideoEnded,
  RunTimers,
  None,
};

constexpr std::array<const char*, static_cast<std::size_t>(LibFn::None)> kLibFnNames = {
    "hostUpdate",     "setProps",       "make",           "evaluate",      "runUpdateListeners", "cursorEvent",
    "animationEvent", "mediaJson",      "mediaThumbnail", "resizeProgram", "applyProps",         "destroyProgram",
    "notifyEnded",    "noticeLanguage", "resetTransient", "runInit",       "userNotices",        "notifyVideoEnded",
    "runTimers"};

}  // namespace zadaradud
