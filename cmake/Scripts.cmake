# zorvane_scripts(folder output files...) joins these *.js files, in this order, into the body of one strict function,
# so that they share their names and nobody else sees them. The output holds its text as a C++ string literal, for the
# folder's own files to #include. Call it after zorvane_folder(folder ...).
#
#   PARAMETERS text   of the function
#   RESULT name       what it returns; the text's value is then the function, which is otherwise called at once
if(CMAKE_SCRIPT_MODE_FILE)
  set(body "")
  foreach(file IN LISTS FILES)
    file(READ ${file} text)
    string(APPEND body "${text}\n")
  endforeach()
  if(RESULT)
    set(end "return ${RESULT};})")
  else()
    set(end "})()")
  endif()
  file(WRITE ${OUTPUT} "R\"script((function (${PARAMETERS}) {'use strict';${body}${end})script\"\n")
  return()
endif()

function(zorvane_scripts name output)
  cmake_parse_arguments(arg "" "PARAMETERS;RESULT" "" ${ARGN})
  list(TRANSFORM arg_UNPARSED_ARGUMENTS PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/ OUTPUT_VARIABLE files)
  set(out ${CMAKE_CURRENT_BINARY_DIR}/${name}_scripts)
  add_custom_command(OUTPUT ${out}/${output}
    COMMAND ${CMAKE_COMMAND} "-DFILES=${files}" "-DPARAMETERS=${arg_PARAMETERS}" "-DRESULT=${arg_RESULT}"
      -DOUTPUT=${out}/${output} -P ${CMAKE_CURRENT_FUNCTION_LIST_FILE}
    DEPENDS ${files} ${CMAKE_CURRENT_FUNCTION_LIST_FILE} VERBATIM)
  target_sources(${name} PRIVATE ${out}/${output})
  target_include_directories(${name} PRIVATE ${out})
endfunction()
