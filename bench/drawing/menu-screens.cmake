target_link_libraries(bench-menu-screens PRIVATE zq-test-support)
