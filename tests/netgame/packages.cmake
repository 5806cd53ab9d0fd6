target_link_libraries(test-netgame PRIVATE zq-match-fixture)
