# The program is tried on the fixture game, with a mod over it.
add_dependencies(test-mods fixture-content)
zq_link(test-mods checks)
