# The writer of the fixture game's movies makes the films.
target_sources(test-media PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source/files/smacker-writer.cpp)
target_include_directories(test-media PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source)
