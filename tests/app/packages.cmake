# The program is tried on the fixture game.
add_dependencies(test-app fixture-content game)

# This one listens to fifty briefings as they are spoken, and so takes minutes on any machine.
file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/long-tests.cmake "set_tests_properties(SelfCheck.AudioRouting PROPERTIES TIMEOUT 1260)\n")
cmake_language(DEFER CALL set_property DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_BINARY_DIR}/long-tests.cmake)
