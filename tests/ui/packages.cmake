# The multiplayer screens are tried with the panels of the fixture game.
add_dependencies(test-ui fixture-content)
