target_link_libraries(test-workbench PRIVATE zq-workbench zq-preview)
add_dependencies(test-workbench kry-workbench game)
zq_link(test-workbench app)
