# The channel is tried on the fixture game.
add_dependencies(test-control fixture-content game)
