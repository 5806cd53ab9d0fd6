# GnuTLS is the one TLS library of the program.
find_package(PkgConfig REQUIRED)
pkg_check_modules(ZQ_QUIC REQUIRED IMPORTED_TARGET GLOBAL gnutls "libngtcp2>=0.12" libngtcp2_crypto_gnutls)
target_link_libraries(zq-network PUBLIC PkgConfig::ZQ_QUIC)
