target_link_libraries(bench-metal-scene PRIVATE zq-test-support)
