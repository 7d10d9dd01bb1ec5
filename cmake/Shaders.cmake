# zorvane_shaders(folder dirs...) compiles the *.vert, *.frag and *.comp files of these folders, GLSL 450, to SPIR-V.
# "Shaders/Quad.vert" becomes the array Quad_vert in the header "Quad.vert.h", for the folder's own files, its tests and
# its measurements. Call it after zorvane_folder(folder ...). Shaders bind by set = stage (0 vertex, 1 fragment,
# 2 compute) and binding = buffer index, 32 + texture index or 160 + sampler index.
find_program(GLSLANG glslangValidator REQUIRED)

function(zorvane_shaders name)
  set(out ${CMAKE_CURRENT_BINARY_DIR}/${name}_shaders)
  file(MAKE_DIRECTORY ${out})
  foreach(dir IN LISTS ARGN)
    file(GLOB shaders CONFIGURE_DEPENDS ${dir}/*.vert ${dir}/*.frag ${dir}/*.comp)
    foreach(shader IN LISTS shaders)
      get_filename_component(file ${shader} NAME)
      string(REPLACE "." "_" array ${file})
      add_custom_command(OUTPUT ${out}/${file}.h
        COMMAND ${GLSLANG} --quiet --target-env vulkan1.3 --vn ${array} --depfile ${out}/${file}.d
          -o ${out}/${file}.h ${shader}
        DEPENDS ${shader} DEPFILE ${out}/${file}.d VERBATIM)
      list(APPEND headers ${out}/${file}.h)
    endforeach()
  endforeach()
  target_sources(${name} PRIVATE ${headers})
  foreach(target ${name} ${name}_tests ${name}_bench)
    if(TARGET ${target})
      target_include_directories(${target} PRIVATE ${out})
    endif()
  endforeach()
endfunction()
