# The small match is a library of its own, so that tests of other folders can play it too.
get_target_property(sources test-sim SOURCES)
list(FILTER sources EXCLUDE REGEX "/(match-fixture|small-game)\\.cpp$")
set_property(TARGET test-sim PROPERTY SOURCES ${sources})
add_library(zq-match-fixture STATIC ${CMAKE_CURRENT_LIST_DIR}/match-fixture.cpp ${CMAKE_CURRENT_LIST_DIR}/small-game.cpp)
target_link_libraries(zq-match-fixture PUBLIC zq-test-support)
zq_link(zq-match-fixture sim)
zq_warnings(zq-match-fixture)
target_link_libraries(test-sim PRIVATE zq-match-fixture zq-rigid-bodies)

# The same matches are also saved, loaded and looked at.
zq_link(test-sim view)

# The recorded battles are fought with the fixture game.
add_dependencies(test-sim fixture-content)
