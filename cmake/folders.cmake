# The folders of engine/src, lowest first: a folder may use those before it.
# tests/house/include-direction-test.cpp sees to it.
set(ZQ_FOLDERS
  base platform assets formats content data sim saves view
  present audio media netgame network
  ui control render director app checks)

# zq_link(target folder): links the engine up to and including `folder`, in any order of need.
function(zq_link target last)
  set(names "")
  foreach(folder IN LISTS ZQ_FOLDERS)
    if(TARGET zq-${folder})
      list(APPEND names zq-${folder})
    endif()
    if(folder STREQUAL last)
      break()
    endif()
  endforeach()
  list(JOIN names "," group)
  target_link_libraries(${target} PRIVATE "$<LINK_GROUP:RESCAN,${group}>")
endfunction()
