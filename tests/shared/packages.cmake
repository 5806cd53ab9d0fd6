add_dependencies(test-shared fixture-content game)
