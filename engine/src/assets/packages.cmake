find_package(ZLIB REQUIRED)
target_link_libraries(zq-assets PUBLIC ZLIB::ZLIB)
# The loops that unscramble and sum up archives are long and simple: worth vector instructions.
target_compile_options(zq-assets PRIVATE $<$<CONFIG:Release>:-O3>)
