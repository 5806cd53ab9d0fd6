target_link_libraries(bench-battlefield-drawing PRIVATE zq-test-support)
