# What every file of ours is compiled with.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_C_STANDARD 11)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

set(ZORVANE_SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize= takes them")

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Results must not depend on what the compiler likes to contract or reorder.
add_compile_options(-ffp-contract=off)

add_library(zorvane_warnings INTERFACE)
target_compile_options(zorvane_warnings INTERFACE -Wall -Wextra -Werror -Wno-missing-field-initializers)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # g++ 12 reports these inside the standard library's own inlined code.
  target_compile_options(zorvane_warnings INTERFACE
    -Wno-restrict -Wno-array-bounds -Wno-stringop-overflow -Wno-stringop-overread -Wno-maybe-uninitialized
    -Wno-dangling-pointer -Wno-free-nonheap-object)
  # g++ 14 suspects every function that takes a temporary text and returns a reference into something else.
  target_compile_options(zorvane_warnings INTERFACE $<$<COMPILE_LANGUAGE:CXX>:-Wno-dangling-reference>)
endif()

# What tests compare is as released; they themselves need not be, and are half of all that is compiled.
add_library(zorvane_quick_to_compile INTERFACE)
target_compile_options(zorvane_quick_to_compile INTERFACE $<$<CONFIG:Release>:-O1>)

if(ZORVANE_SANITIZE)
  add_compile_options(-fsanitize=${ZORVANE_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${ZORVANE_SANITIZE})
endif()
