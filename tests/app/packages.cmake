# The program is tried on the fixture game.
add_dependencies(test-app fixture-content game)

# These wait for fifty briefings to be spoken or for many starts of the program, or draw much on the processor.
set(long_checks AudioRouting RendererLadder MatchDialogsWithAPack FullTierByOpenGl FullTierWithVisualRules)
list(TRANSFORM long_checks PREPEND SelfCheck.)
list(JOIN long_checks " " long_checks)
file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/long-tests.cmake "set_tests_properties(${long_checks} PROPERTIES TIMEOUT 1260)\n")
cmake_language(DEFER CALL set_property DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_BINARY_DIR}/long-tests.cmake)
