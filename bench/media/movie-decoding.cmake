# The writer of the fixture game's movies makes the film.
target_sources(bench-movie-decoding PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source/files/smacker-writer.cpp)
target_include_directories(bench-movie-decoding PRIVATE ${CMAKE_SOURCE_DIR}/tools/fixture-game/source)
target_link_libraries(bench-movie-decoding PRIVATE zq-test-support)
