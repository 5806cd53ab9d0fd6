# For a first build: sources are compiled together, which parses their headers once. Whoever develops goes without,
# since a changed source would compile its neighbours, too.
option(ZQ_COMPILE_TOGETHER "Compile sources together, where their names don't meet" OFF)

# What did not compile together after all, by path. setup/build.sh fills it and goes on.
set(ZQ_APART ${CMAKE_BINARY_DIR}/apart.txt)

# zq_compile_together(folder target...): what lies below the folder, for targets that are made where this is called.
function(zq_compile_together folder)
  find_program(PYTHON python3)
  if(NOT ZQ_COMPILE_TOGETHER OR NOT PYTHON)
    return()
  endif()
  execute_process(COMMAND ${PYTHON} ${CMAKE_SOURCE_DIR}/cmake/together.py ${CMAKE_CURRENT_SOURCE_DIR}/${folder} ${ZQ_APART}
    OUTPUT_VARIABLE groups RESULT_VARIABLE failed)
  if(failed)
    message(STATUS "Sources are compiled one by one, which takes twice the time")
    return()
  endif()
  set_target_properties(${ARGN} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  file(GLOB_RECURSE files ${folder}/*.h ${folder}/*.cpp)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files}) # an update may bring new names
  string(REGEX MATCHALL "[^\n]+" groups "${groups}")
  foreach(sources IN LISTS groups) # the group's name stands before them
    string(REPLACE " " ";" sources "${sources}")
    list(POP_FRONT sources group)
    list(TRANSFORM sources PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/)
    set_source_files_properties(${sources} PROPERTIES UNITY_GROUP ${group})
  endforeach()
endfunction()
