# The loops over pixels are worth the wide registers that -O2 leaves unused.
target_compile_options(zq-present PRIVATE $<$<CONFIG:Release>:-O3>)
