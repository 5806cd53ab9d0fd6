# The program is tried on the fixture game.
add_dependencies(test-app fixture-content game)

# So are the self-checks.
zq_link(test-app checks)
