# SDL plays, the others decode music files.
target_link_libraries(zq-audio PUBLIC SDL3::SDL3 PRIVATE vorbisfile mpg123 FLAC)
# Mixing and resampling are long loops over samples: worth vector instructions.
target_compile_options(zq-audio PRIVATE $<$<CONFIG:Release>:-O3>)
