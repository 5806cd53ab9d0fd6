add_dependencies(test-data fixture-content)
