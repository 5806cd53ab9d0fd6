target_link_libraries(bench-replay PRIVATE zq-match-fixture zq-test-support)
