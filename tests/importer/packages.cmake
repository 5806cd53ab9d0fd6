target_link_libraries(test-importer PRIVATE zq-importer)
add_dependencies(test-importer kry-importer fixture-game game)
zq_link(test-importer content)
