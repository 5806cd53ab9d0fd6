# Tests of the rules stop at an index out of range. Players have a build without these checks.
if(ZQ_PRECOMPILED_HEADERS AND NOT ZQ_COMPILE_TOGETHER)
  target_compile_definitions(zq-sim PRIVATE _GLIBCXX_ASSERTIONS)
  set_target_properties(zq-sim PROPERTIES PRECOMPILE_HEADERS_REUSE_FROM zq-checked-headers)
endif()

# The solver of rigid bodies is missing where its package is.
get_target_property(sources zq-sim SOURCES)
if(TARGET zq_jolt)
  target_link_libraries(zq-sim PRIVATE zq_jolt)
  list(FILTER sources EXCLUDE REGEX "/rigid-dynamics-absent\\.cpp$")
else()
  list(FILTER sources EXCLUDE REGEX "/rigid-dynamics-(world|joints|step|snapshot)\\.cpp$")
endif()
set_property(TARGET zq-sim PROPERTY SOURCES ${sources})
