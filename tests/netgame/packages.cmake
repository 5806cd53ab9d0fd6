target_link_libraries(test-netgame PRIVATE zq-match-fixture)
add_dependencies(test-netgame fixture-content)
