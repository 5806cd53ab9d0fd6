target_link_libraries(zq-audio PUBLIC SDL3::SDL3)

# The mixer's filter is the one loop here that gains from vectors.
set_source_files_properties(src/audio/pcm-resampler.cpp PROPERTIES COMPILE_OPTIONS -O3)
