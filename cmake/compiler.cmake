# How everything of ours is compiled.

# Rules of the game count on wrapping sums and on products that are rounded before they are added.
# Everything gets these two, since an inline function may be kept from any file that uses it.
add_compile_options(-fwrapv -ffp-contract=off)

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # The same file in two work trees is compiled once, precompiled headers or not.
  set(launcher env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
    CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime)
  if(ZQ_COMPILE_TOGETHER)
    # What joins sources names them by their full paths, so the cache goes by what the preprocessor makes of them.
    add_compile_options(-fpch-preprocess)
  else()
    list(APPEND launcher CCACHE_DEPEND=1)
  endif()
  list(APPEND launcher ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

find_program(MOLD mold)
if(MOLD AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # The library of C++ comes first, else mold takes a function of it, and all beside it, from any archive with a copy.
  add_link_options(-fuse-ld=mold -lstdc++)
endif()

# Warnings are for our own targets, not for code that is generated from elsewhere.
function(zq_warnings target)
  target_compile_options(${target} PRIVATE -Wall -Wextra)
  # GCC sees overruns that are none in the short strings of its own library, above all in a precompiled one, and takes
  # whatever a function returns for a part of its arguments.
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_compile_options(${target} PRIVATE -Wno-array-bounds -Wno-restrict -Wno-stringop-overread
      -Wno-stringop-overflow -Wno-dangling-reference)
  endif()
  if(ZQ_WARNINGS_ARE_ERRORS)
    target_compile_options(${target} PRIVATE -Werror)
  endif()
endfunction()

if(CMAKE_CXX_FLAGS MATCHES "-fsanitize=address")
  set(kept_libraries ${CMAKE_BINARY_DIR}/kept-libraries.o)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -c ${CMAKE_CURRENT_LIST_DIR}/kept-libraries.cpp -o ${kept_libraries}
    COMMAND_ERROR_IS_FATAL ANY)
  string(APPEND CMAKE_EXE_LINKER_FLAGS " ${kept_libraries}")
endif()
