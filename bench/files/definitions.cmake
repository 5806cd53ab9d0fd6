target_link_libraries(bench-definitions PRIVATE zq-test-support)
