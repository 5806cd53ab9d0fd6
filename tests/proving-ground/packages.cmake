# It needs no more than the simulation, and so is built before the rest of the program.
set_property(TARGET test-proving-ground PROPERTY LINK_LIBRARIES zq-match-fixture)
add_dependencies(test-proving-ground fixture-content)
