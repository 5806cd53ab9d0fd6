target_link_libraries(zq-media PUBLIC SDL3::SDL3)

# What reads movies through FFmpeg is a module of its own, loaded with the first movie: linked to the program,
# its libraries would cost every start 50 ms.
get_target_property(sources zq-media SOURCES)
set(reader ${sources})
list(FILTER sources EXCLUDE REGEX "/media/ffmpeg/")
list(FILTER reader INCLUDE REGEX "/media/ffmpeg/")
set_property(TARGET zq-media PROPERTY SOURCES ${sources})

add_library(zaqmire-movie-reader MODULE ${reader})
set_target_properties(zaqmire-movie-reader PROPERTIES PREFIX "" CXX_VISIBILITY_PRESET hidden
  LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
target_include_directories(zaqmire-movie-reader PRIVATE src)
foreach(name avformat avcodec swscale swresample avutil)
  find_library(library ${name} REQUIRED NO_CACHE)
  target_link_libraries(zaqmire-movie-reader PRIVATE ${library})
  unset(library)
endforeach()
zq_warnings(zaqmire-movie-reader)
add_dependencies(zq-media zaqmire-movie-reader)
