target_link_libraries(zq-render PUBLIC direct3d11)

# The program carries its shader text with it.
file(GLOB shaders CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/shaders/*.hlsl)
set_source_files_properties(src/render/device/shaders/shader-text.cpp PROPERTIES
  COMPILE_DEFINITIONS ZQ_SHADER_FOLDER="${CMAKE_CURRENT_LIST_DIR}/shaders" OBJECT_DEPENDS "${shaders}")
# The compiler cache cannot see what the assembler includes, so it is told a sum of the text.
set(sums "")
foreach(shader IN LISTS shaders)
  file(MD5 ${shader} sum)
  string(APPEND sums ${sum})
endforeach()
string(MD5 sum "${sums}")
set_property(SOURCE src/render/device/shaders/shader-text.cpp APPEND PROPERTY COMPILE_DEFINITIONS ZQ_SHADER_SUM="${sum}")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${shaders})
