# The writer of the fixture game's movies proves the reader.
target_sources(test-formats PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source/files/smacker-writer.cpp)
target_include_directories(test-formats PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source)
