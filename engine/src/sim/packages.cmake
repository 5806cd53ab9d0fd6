# The solver of rigid bodies is missing where its package is.
get_target_property(sources zq-sim SOURCES)
if(TARGET zq_jolt)
  target_link_libraries(zq-sim PRIVATE zq_jolt)
  list(FILTER sources EXCLUDE REGEX "/rigid-dynamics-absent\\.cpp$")
else()
  list(FILTER sources EXCLUDE REGEX "/rigid-dynamics-(world|joints|step|snapshot)\\.cpp$")
endif()
set_property(TARGET zq-sim PROPERTY SOURCES ${sources})
