#pragma once

#include <string>

#include "Utils/Log.h"

namespace zadaradud {

// The words of a refusal are fixed. This tells the log just before which object, id or size it is about, so that a host
// can add that for the person.
inline void LogRefusalDetail(const std::string& subject) { ZLOG_INFO("the refusal concerns %s", subject.c_str()); }

}  // namespace zadaradud
