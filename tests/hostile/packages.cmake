# The writer of the fixture game's movies makes the sample.
target_sources(test-hostile PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source/files/smacker-writer.cpp)
target_include_directories(test-hostile PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source)
add_dependencies(test-hostile fixture-content)
# Saved games are loaded into the small match.
target_link_libraries(test-hostile PRIVATE zq-match-fixture)
zq_link(test-hostile checks)
