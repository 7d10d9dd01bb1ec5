// JSON objects that tell whether they are as they were written. A disk can damage a file so that it is still JSON, and
// a damaged shader shows a wrong picture or crashes the graphics driver, each time anew.
#pragma once

#include <string>
#include <string_view>

namespace zadaradud {

// Adds a last member, the digest of everything before it. The object is compact and not empty.
std::string Sealed(std::string object);

bool IsIntact(std::string_view sealed);

}  // namespace zadaradud
