target_link_libraries(test-editor PRIVATE zq-editor zq-preview)
add_dependencies(test-editor kry-editor game)
zq_link(test-editor render)
