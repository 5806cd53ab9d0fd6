target_link_libraries(zq-app PUBLIC SDL3::SDL3)
