target_link_libraries(bench-match-ticks PRIVATE zq-match-fixture)
