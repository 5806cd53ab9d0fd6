add_dependencies(test-fixture-game fixture-content)
