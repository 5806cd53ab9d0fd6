# Packet frames and recordings are compressed.
find_package(ZLIB REQUIRED)
target_link_libraries(zq-netgame PUBLIC ZLIB::ZLIB)
