# For builds that are made whole: the sources of a folder are compiled together, which parses their headers once. Two of
# them must not use one name for different things. Whoever develops goes without, since a changed source would compile its
# neighbours, too.
option(ZQ_COMPILE_TOGETHER "Compile the sources of each folder together" OFF)

function(zq_compile_together target)
  if(NOT ZQ_COMPILE_TOGETHER)
    return()
  endif()
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  get_target_property(sources ${target} SOURCES)
  foreach(source IN LISTS sources)
    get_filename_component(folder ${source} DIRECTORY)
    file(RELATIVE_PATH folder ${CMAKE_CURRENT_SOURCE_DIR} ${folder})
    string(MAKE_C_IDENTIFIER ${folder} group)
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
  endforeach()
endfunction()
