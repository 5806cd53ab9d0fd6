target_link_libraries(bench-local-control PRIVATE zq-test-support)
add_dependencies(bench-local-control fixture-content)
