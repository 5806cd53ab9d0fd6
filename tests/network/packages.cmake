target_link_libraries(test-network PRIVATE zq-test-online)
