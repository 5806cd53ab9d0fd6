# The renderer probe asks SDL.
if(TARGET SDL3::SDL3)
  target_link_libraries(zq-platform PUBLIC SDL3::SDL3)
endif()

# It only calls methods of an adapter that SDL hands it, so it needs Direct3D's header and not the library.
set_source_files_properties(src/platform/graphics/direct3d-adapters.cpp PROPERTIES
  INCLUDE_DIRECTORIES ${CMAKE_SOURCE_DIR}/libs/direct3d11/include)

target_link_libraries(zq-platform PRIVATE wave-out)

find_package(Freetype REQUIRED)
target_link_libraries(zq-platform PRIVATE Freetype::Freetype)

# The interface's fonts lie beside the program. Narrow ones leave room for long words on small buttons.
function(interface_font name)
  find_file(file NAMES ${ARGN} REQUIRED NO_CACHE
    PATHS /usr/share/fonts/truetype/dejavu /usr/share/fonts-droid-fallback/truetype /usr/share/fonts)
  configure_file(${file} ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/interface-fonts/${name} COPYONLY)
endfunction()
interface_font(Latin.ttf DejaVuSansCondensed.ttf DejaVuSans.ttf)
interface_font(Latin-Bold.ttf DejaVuSansCondensed-Bold.ttf DejaVuSans-Bold.ttf)
# These are fitted to the pixels by hand, which the narrow ones are not.
interface_font(Latin-Small.ttf DejaVuSans.ttf)
interface_font(Latin-Small-Bold.ttf DejaVuSans-Bold.ttf)
interface_font(FarEast.ttf DroidSansFallback.ttf)

# Forms are windows of FLTK. Its own package for CMake is broken on Debian.
if(NOT WIN32)
  find_path(FLTK_INCLUDE FL/Fl.H REQUIRED)
  find_library(FLTK_LIBRARY fltk REQUIRED)
  find_package(X11 REQUIRED)
  target_include_directories(zq-platform SYSTEM PRIVATE ${FLTK_INCLUDE})
  target_link_libraries(zq-platform PRIVATE ${FLTK_LIBRARY} X11::X11)
endif()
