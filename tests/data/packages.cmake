add_dependencies(test-data fixture-content)

# The features of the game are read by the simulation.
zq_link(test-data sim)
