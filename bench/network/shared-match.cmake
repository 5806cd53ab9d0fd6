target_link_libraries(bench-shared-match PRIVATE zq-match-fixture)
