target_link_libraries(zq-checks PUBLIC SDL3::SDL3)
