add_dependencies(test-fixture-game fixture-content)
target_link_libraries(test-fixture-game PRIVATE zq-match-fixture)
zq_link(test-fixture-game render)
