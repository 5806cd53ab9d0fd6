add_dependencies(test-wild fixture-content game)
