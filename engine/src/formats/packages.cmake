find_package(ZLIB REQUIRED)
target_link_libraries(zq-formats PUBLIC ZLIB::ZLIB)
