target_link_libraries(bench-match-saving PRIVATE zq-match-fixture)
