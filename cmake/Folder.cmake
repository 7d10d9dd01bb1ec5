# One folder, one library: zorvane_folder(name) takes every source in the folder, and makes
#   name         a static library of the *.cpp files,
#   name_tests   a program of the *_test.cpp files beside them, known to ctest as eight parts,
#   name_bench   a program of the *_bench.cpp files beside them, run by ./bench.
#
#   INCLUDE dirs   what its own and its users' #include lines start from
#   INNER dirs     what only its own #include lines start from
#   LINK libs      the folders and libraries it may use; what is not named here fails to link
#   PRIVATE libs   libraries that nobody past this folder sees
#   TEST libs      what only its tests and measurements use
#   SOURCES dirs   subfolders whose files belong to it as well
#   APART filter   tests that are left to the folder, which adds them to ctest in a way of its own
#   COST seconds   about what the slowest part of its tests takes: ctest starts the slowest first
#
# Tests and measurements find their fixtures under ZORVANE_TESTS, wherever they run.

function(zorvane_folder name)
  cmake_parse_arguments(arg "" "APART;COST" "INCLUDE;INNER;LINK;PRIVATE;TEST;SOURCES" ${ARGN})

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
    target_link_libraries(${name}_tests PRIVATE ${name} ${arg_PRIVATE} ${arg_TEST} zorvane_warnings
      zorvane_quick_to_compile GTest::gmock GTest::gtest_main)
    zorvane_precompiled(${name}_tests test_library)
    zorvane_batches(${name}_tests)
    if(NOT arg_COST)
      set(arg_COST 5)
    endif()
    # One by one, most tests would take less time than it takes to start them.
    foreach(part RANGE 7)
      add_test(NAME ${name}.${part} COMMAND ${name}_tests --gtest_filter=-${arg_APART})
      set_tests_properties(${name}.${part} PROPERTIES TIMEOUT 1500 COST ${arg_COST}
        ENVIRONMENT "GTEST_TOTAL_SHARDS=8;GTEST_SHARD_INDEX=${part}")
    endforeach()
  endif()

  if(benches)
    add_executable(${name}_bench EXCLUDE_FROM_ALL ${benches})
    target_include_directories(${name}_bench PRIVATE ${arg_INNER})
    target_compile_definitions(${name}_bench PRIVATE ZORVANE_TESTS="${CMAKE_SOURCE_DIR}/Tests")
    target_link_libraries(${name}_bench PRIVATE ${name} ${arg_PRIVATE} ${arg_TEST} zorvane_warnings zorvane_side_by_side)
    set_property(GLOBAL APPEND PROPERTY ZORVANE_BENCHES ${name}_bench)
  endif()
endfunction()
