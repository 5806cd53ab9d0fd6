target_link_libraries(zq-render PUBLIC direct3d11)
