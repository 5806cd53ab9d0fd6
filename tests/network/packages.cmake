target_link_libraries(test-network PRIVATE zq-test-online)
add_dependencies(test-network kry-room fixture-content)
