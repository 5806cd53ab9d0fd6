target_link_libraries(bench-battle-room PRIVATE zq-test-machines)
add_dependencies(bench-battle-room fixture-content)
