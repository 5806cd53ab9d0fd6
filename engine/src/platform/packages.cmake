# The renderer probe asks SDL.
if(TARGET SDL3::SDL3)
  target_link_libraries(zq-platform PUBLIC SDL3::SDL3)
endif()
