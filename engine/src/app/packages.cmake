target_link_libraries(zq-app PUBLIC SDL3::SDL3)

# The program carries its icon with it.
set(icon ${CMAKE_CURRENT_SOURCE_DIR}/src/app/core/window/window-icon.png)
set_source_files_properties(
  src/app/core/window/window-icon.cpp PROPERTIES COMPILE_DEFINITIONS ZQ_WINDOW_ICON="${icon}" OBJECT_DEPENDS ${icon})

# Our own layer on SDL 2 knows no folder dialog, so the game's own screen takes its place.
if(TARGET sdl3_on_sdl2)
  set_source_files_properties(
    src/app/files/game-folder/game-folder-search.cpp PROPERTIES COMPILE_DEFINITIONS ZQ_WITHOUT_FOLDER_DIALOG)
endif()

# The one source here that speaks to the device itself.
set_source_files_properties(src/app/drawing/metal/frame-target.cpp PROPERTIES
  INCLUDE_DIRECTORIES ${CMAKE_SOURCE_DIR}/libs/direct3d11/include)
