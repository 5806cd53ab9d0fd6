target_link_libraries(bench-match-tick PRIVATE zq-match-fixture)
