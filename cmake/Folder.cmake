# One folder, one library: zorvane_folder(name) takes every source in the folder, and makes
#   name         a static library of the *.cpp files,
#   name_tests   a program of the *_test.cpp files beside them, known to ctest,
#   name_bench   a program of the *_bench.cpp files beside them, run by ./bench.
#
#   INCLUDE dirs   what its own and its users' #include lines start from
#   INNER dirs     what only its own #include lines start from
#   LINK libs      the folders and libraries it may use; what is not named here fails to link
#   PRIVATE libs   libraries that nobody past this folder sees
#   TEST libs      what only its tests and measurements use
#   SOURCES dirs   subfolders whose files belong to it as well
#   APART filter   tests that ctest shall not start one by one, because the folder adds them in a way of its own
#
# Tests and measurements find their fixtures under ZORVANE_TESTS, wherever they run.
include(GoogleTest)

function(zorvane_folder name)
  cmake_parse_arguments(arg "" "APART" "INCLUDE;INNER;LINK;PRIVATE;TEST;SOURCES" ${ARGN})

  set(patterns "*.cpp")
  foreach(dir IN LISTS arg_SOURCES)
    list(APPEND patterns "${dir}/*.cpp")
  endforeach()
  file(GLOB all CONFIGURE_DEPENDS ${patterns})
  set(tests ${all})
  set(benches ${all})
  set(sources ${all})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER benches INCLUDE REGEX "_bench\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_(test|bench)\\.cpp$")

  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${arg_INCLUDE} PRIVATE ${arg_INNER})
    target_link_libraries(${name} PUBLIC ${arg_LINK} PRIVATE ${arg_PRIVATE} zorvane_warnings)
    zorvane_precompiled(${name} standard_library)
    zorvane_batches(${name})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${arg_INCLUDE})
    target_link_libraries(${name} INTERFACE ${arg_LINK})
  endif()

  if(tests)
    add_executable(${name}_tests ${tests})
    target_include_directories(${name}_tests PRIVATE ${arg_INNER})
    target_compile_definitions(${name}_tests PRIVATE ZORVANE_TESTS="${CMAKE_SOURCE_DIR}/Tests")
    target_link_libraries(${name}_tests PRIVATE ${name} ${arg_PRIVATE} ${arg_TEST} zorvane_warnings GTest::gmock GTest::gtest_main)
    zorvane_precompiled(${name}_tests test_library)
    zorvane_batches(${name}_tests)
    set(filter "*")
    if(arg_APART)
      set(filter "-${arg_APART}")
    endif()
    gtest_discover_tests(${name}_tests TEST_PREFIX "${name}." TEST_FILTER "${filter}" DISCOVERY_MODE PRE_TEST
      DISCOVERY_TIMEOUT 600 PROPERTIES TIMEOUT 1500)
  endif()

  if(benches)
    add_executable(${name}_bench EXCLUDE_FROM_ALL ${benches})
    target_include_directories(${name}_bench PRIVATE ${arg_INNER})
    target_compile_definitions(${name}_bench PRIVATE ZORVANE_TESTS="${CMAKE_SOURCE_DIR}/Tests")
    target_link_libraries(${name}_bench PRIVATE ${name} ${arg_PRIVATE} ${arg_TEST} zorvane_warnings zorvane_side_by_side)
    set_property(GLOBAL APPEND PROPERTY ZORVANE_BENCHES ${name}_bench)
  endif()
endfunction()
