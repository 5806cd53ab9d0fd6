target_link_libraries(test-proving-ground PRIVATE zq-match-fixture)
add_dependencies(test-proving-ground fixture-content)
