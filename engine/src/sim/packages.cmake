# Tests of the rules stop at an index out of range. Players have a build without these checks.
if(ZQ_PRECOMPILED_HEADERS AND NOT ZQ_COMPILE_TOGETHER)
  target_compile_definitions(zq-sim PRIVATE _GLIBCXX_ASSERTIONS)
  set_target_properties(zq-sim PROPERTIES PRECOMPILE_HEADERS_REUSE_FROM zq-checked-headers)
endif()

# No program moves a unit as a rigid body, so the solver is apart. Tests that want it link `zq-rigid-bodies`, whose objects
# come before rigid-dynamics-absent.cpp in the library.
get_target_property(sources zq-sim SOURCES)
set(solver ${sources})
list(FILTER sources EXCLUDE REGEX "/rigid-dynamics-(world|joints|step|snapshot)\\.cpp$")
list(FILTER solver INCLUDE REGEX "/rigid-dynamics-(world|joints|step|snapshot)\\.cpp$")
set_property(TARGET zq-sim PROPERTY SOURCES ${sources})
add_library(zq-rigid-bodies OBJECT EXCLUDE_FROM_ALL ${solver})
target_include_directories(zq-rigid-bodies PRIVATE src)
target_link_libraries(zq-rigid-bodies PUBLIC zq_jolt)
zq_warnings(zq-rigid-bodies)
zq_precompiled(zq-rigid-bodies standard)
