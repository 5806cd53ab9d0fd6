target_link_libraries(bench-relay-link PRIVATE zq-test-online zq-test-support)
