target_link_libraries(bench-frame-output PRIVATE zq-test-support)
