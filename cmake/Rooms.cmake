# Fails when a file of the engine includes from a room that it may not know. Tests and measurements may know all.
# Run as a script, with SOURCES naming Engine/src.
file(GLOB_RECURSE files RELATIVE ${SOURCES} ${SOURCES}/*.cpp ${SOURCES}/*.h)
list(FILTER files EXCLUDE REGEX "_(test|bench)\\.cpp$|/Test[A-Za-z]*\\.h$")

foreach(file IN LISTS files)
  if(file MATCHES "^Scene/Parse/")
    set(closed "Scene/(MetalRender|RenderCommon|Host)/")
  elseif(file MATCHES "^(Scene/Host|Api)/")
    continue()
  else()
    set(closed "Scene/(Parse|Host)/")
  endif()
  file(STRINGS ${SOURCES}/${file} lines REGEX "^#include \"${closed}")
  list(FILTER lines EXCLUDE REGEX "Scene/Parse/wpscene/")
  foreach(line IN LISTS lines)
    message(SEND_ERROR "${file} may not ${line}: see ARCHITECTURE.md")
  endforeach()
endforeach()
