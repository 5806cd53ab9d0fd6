# The renderer probe asks SDL.
if(TARGET SDL3::SDL3)
  target_link_libraries(zq-platform PUBLIC SDL3::SDL3)
endif()

find_package(Freetype REQUIRED)
target_link_libraries(zq-platform PRIVATE Freetype::Freetype)

# The interface's fonts lie beside the program.
foreach(font DejaVuSans.ttf DejaVuSans-Bold.ttf DroidSansFallback.ttf)
  find_file(file ${font} REQUIRED NO_CACHE
    PATHS /usr/share/fonts/truetype/dejavu /usr/share/fonts-droid-fallback/truetype /usr/share/fonts)
  configure_file(${file} ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/interface-fonts/${font} COPYONLY)
  unset(file)
endforeach()
