add_dependencies(test-shared fixture-content game test-player)
target_link_libraries(test-shared PRIVATE zq-test-machines)
target_link_libraries(test-shared PRIVATE zq-test-online)
zq_link(test-shared control)
