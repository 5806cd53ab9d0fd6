target_link_libraries(bench-local-control PRIVATE zq-test-support)
zq_link(bench-local-control app)
add_dependencies(bench-local-control fixture-content)
