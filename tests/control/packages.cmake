# The channel is tried on the program with the fixture game.
add_dependencies(test-control fixture-content game)
zq_link(test-control app)
