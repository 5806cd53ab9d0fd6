# Keys that players choose have SDL's numbers.
target_link_libraries(zq-ui PUBLIC SDL3::SDL3)
