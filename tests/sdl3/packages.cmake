target_link_libraries(test-sdl3 PRIVATE SDL3::SDL3)
