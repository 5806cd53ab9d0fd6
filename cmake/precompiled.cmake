# The standard library, and for tests GoogleTest, are parsed once instead of once for each source.
option(ZQ_PRECOMPILED_HEADERS "Parse the standard library once; switch off to find missing includes" ON)

set(standard_headers
  algorithm array atomic bit charconv chrono cmath cstdint cstdio cstdlib cstring deque exception filesystem fstream
  functional iterator limits map memory mutex numbers numeric optional set span sstream stdexcept string string_view
  tuple unordered_map unordered_set utility variant vector)

function(zq_precompiled_header name)
  list(TRANSFORM ARGN REPLACE "(.+)" "<\\1>" OUTPUT_VARIABLE headers)
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${headers})
  # No two precompiled files are equal, so the compiler cache is told to go by this text instead.
  file(CONFIGURE OUTPUT CMakeFiles/${name}.dir/cmake_pch.hxx.gch.sum CONTENT "${CMAKE_CXX_COMPILER_VERSION} ${ARGN}")
endfunction()

if(ZQ_PRECOMPILED_HEADERS)
  zq_precompiled_header(zq-standard-headers ${standard_headers})
  zq_precompiled_header(zq-test-headers ${standard_headers} gtest/gtest.h gmock/gmock.h)
  zq_precompiled_header(zq-checked-headers ${standard_headers})
  target_compile_definitions(zq-checked-headers PRIVATE _GLIBCXX_ASSERTIONS)
  find_package(GTest REQUIRED)
  target_link_libraries(zq-test-headers PRIVATE GTest::gmock)
  if(CMAKE_CXX_FLAGS MATCHES "-fsanitize")
    # tests/CMakeLists.txt says why.
    target_compile_options(zq-test-headers PRIVATE
      -fno-sanitize=all -fomit-frame-pointer -U_GLIBCXX_ASSERTIONS -O2 -g0)
  endif()
endif()

# zq_precompiled(target standard|test|checked)
function(zq_precompiled target kind)
  if(ZQ_PRECOMPILED_HEADERS)
    target_precompile_headers(${target} REUSE_FROM zq-${kind}-headers)
  endif()
endfunction()
