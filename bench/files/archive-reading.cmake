target_link_libraries(bench-archive-reading PRIVATE zq-test-support)
