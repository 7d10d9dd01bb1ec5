# Libraries that we call. Debian has most of them; third_party/ holds the three that scripts/prepare fetches.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
find_package(Vulkan REQUIRED)

pkg_check_modules(freetype REQUIRED IMPORTED_TARGET GLOBAL freetype2)
pkg_check_modules(harfbuzz REQUIRED IMPORTED_TARGET GLOBAL harfbuzz)
pkg_check_modules(fribidi REQUIRED IMPORTED_TARGET GLOBAL fribidi)
pkg_check_modules(fontconfig REQUIRED IMPORTED_TARGET GLOBAL fontconfig)
pkg_check_modules(lz4 REQUIRED IMPORTED_TARGET GLOBAL liblz4)
pkg_check_modules(libav REQUIRED IMPORTED_TARGET GLOBAL libavformat libavcodec libswscale libswresample libavutil)
pkg_check_modules(sdl2 REQUIRED IMPORTED_TARGET GLOBAL sdl2)
pkg_check_modules(wayland REQUIRED IMPORTED_TARGET GLOBAL wayland-client)
pkg_check_modules(png REQUIRED IMPORTED_TARGET GLOBAL libpng)

find_package(nlohmann_json REQUIRED)

# The shader-language library: GLSL to SPIR-V, its checks, and SPIR-V to Metal text. Some versions lack one part.
find_library(OGL_COMPILER OGLCompiler)
add_library(shader_language INTERFACE)
target_link_libraries(shader_language INTERFACE
  glslang MachineIndependent GenericCodeGen OSDependent $<$<BOOL:${OGL_COMPILER}>:${OGL_COMPILER}> SPIRV
  glslang-default-resource-limits
  spirv-cross-msl spirv-cross-glsl spirv-cross-core SPIRV-Tools-opt SPIRV-Tools Threads::Threads)

add_library(stb INTERFACE)
target_include_directories(stb SYSTEM INTERFACE /usr/include/stb)

set(third_party ${CMAKE_SOURCE_DIR}/third_party)

add_library(qjs STATIC EXCLUDE_FROM_ALL ${third_party}/quickjs/quickjs.c ${third_party}/quickjs/dtoa.c
  ${third_party}/quickjs/libregexp.c ${third_party}/quickjs/libunicode.c)
target_compile_definitions(qjs PRIVATE _GNU_SOURCE)
target_compile_options(qjs PRIVATE -w)
target_include_directories(qjs SYSTEM PUBLIC ${third_party}/quickjs)
target_link_libraries(qjs PUBLIC m Threads::Threads)

add_library(miniaudio INTERFACE)
target_include_directories(miniaudio SYSTEM INTERFACE ${third_party}/miniaudio)
target_link_libraries(miniaudio INTERFACE Threads::Threads ${CMAKE_DL_LIBS} m)

file(GLOB msdfgen_sources ${third_party}/msdfgen/core/*.cpp)
add_library(msdfgen STATIC EXCLUDE_FROM_ALL ${msdfgen_sources})
target_compile_definitions(msdfgen PUBLIC MSDFGEN_PUBLIC=)
target_compile_options(msdfgen PRIVATE -w -O2)  # unoptimised, a single glyph takes a tenth of a second
target_include_directories(msdfgen SYSTEM PUBLIC ${third_party}/msdfgen)
