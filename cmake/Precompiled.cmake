# Headers that nearly every file reads, compiled once. zorvane_precompiled(target library) gives them to a target:
# "standard_library", or "test_library", which has GoogleTest's as well.
set(standard_headers
  <algorithm> <array> <atomic> <chrono> <cmath> <condition_variable> <cstdint> <cstring> <filesystem> <functional>
  <map> <memory> <mutex> <optional> <set> <span> <sstream> <string> <string_view> <thread> <unordered_map>
  <unordered_set> <utility> <variant> <vector>)
set(CMAKE_PCH_WARN_INVALID OFF)  # a library that defines _REENTRANT goes without them
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/precompiled.cpp CONTENT "")
add_library(standard_library OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
target_precompile_headers(standard_library PRIVATE ${standard_headers})
add_library(test_library OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
target_precompile_headers(test_library PRIVATE ${standard_headers} <gtest/gtest.h> <gmock/gmock.h>)
target_link_libraries(test_library PRIVATE GTest::gmock zorvane_quick_to_compile)

function(zorvane_precompiled target library)
  target_precompile_headers(${target} REUSE_FROM ${library})
endfunction()
