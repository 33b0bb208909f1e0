# Compiler, linker and cache settings that every target shares.
set(CMAKE_CXX_STANDARD 23)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS ON)
set(CMAKE_CXX_SCAN_FOR_MODULES OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

option(TN_TESTS "Build the tests" OFF)
option(TN_BENCH "Build the benchmarks" OFF)
option(TN_UNITS "Compile several sources as one" OFF)
set(TN_SANITIZE "" CACHE STRING "Sanitizer of the test builds: address, undefined or thread")

set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
set(CMAKE_CXX_FLAGS_DEBUG "-Og -g1 -D_GLIBCXX_ASSERTIONS -DTN_DEBUG_CHECKS")
add_compile_options(-pthread -fno-omit-frame-pointer
  $<$<COMPILE_LANGUAGE:CXX>:-Wall> $<$<COMPILE_LANGUAGE:CXX>:-Wextra> $<$<COMPILE_LANGUAGE:CXX>:-Wshadow>
  $<$<COMPILE_LANGUAGE:CXX>:-Werror> $<$<COMPILE_LANGUAGE:CXX>:-Wno-missing-field-initializers>)
# This compiler's flow analysis reports faults inside the standard library's own texts; the address sanitizer finds the
# real ones.
foreach(warning maybe-uninitialized stringop-overflow stringop-overread array-bounds restrict)
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-${warning}>)
endforeach()
if(TN_UNITS)  # there, types of unnamed namespaces look as if they stood in a header
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-subobject-linkage>)
endif()
add_link_options(-pthread -rdynamic -Wl,--as-needed)
if(TN_SANITIZE)
  add_compile_options(-fsanitize=${TN_SANITIZE})
  add_link_options(-fsanitize=${TN_SANITIZE})
  if(TN_SANITIZE STREQUAL "thread")
    add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-tsan>)  # Boost.Asio's fences aren't understood; it says so each time
  endif()
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# The cache serves every checkout and build folder: paths are made relative to this checkout. It goes by the files that
# the compiler has read, not by the preprocessed text, which spares reading the precompiled header anew for each source.
# Headers that change during a compilation must count as too new then, so their time stamps matter.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CMAKE_SOURCE_DIR}/cmake/compile ${CCACHE})
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-fpch-preprocess>)
endif()

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

# tn_package(NAME): the imported target of a pkg-config package, or of one that has no such file.
function(tn_package name result)
  if(name STREQUAL "SQLiteCpp")
    find_package(SQLiteCpp REQUIRED)
    set(${result} SQLiteCpp PARENT_SCOPE)
    return()
  endif()
  if(name STREQUAL "boost")  # headers only; what they don't need to hold is compiled once, by platform/net/boost.cpp
    if(NOT TARGET tn_boost)
      add_library(tn_boost INTERFACE)
      target_compile_definitions(tn_boost INTERFACE BOOST_ASIO_SEPARATE_COMPILATION BOOST_BEAST_SEPARATE_COMPILATION)
    endif()
    set(${result} tn_boost PARENT_SCOPE)
    return()
  endif()
  if(name MATCHES "^(backtrace|yuv)$")  # the first comes with the compiler
    set(${result} ${name} PARENT_SCOPE)
    return()
  endif()
  string(MAKE_C_IDENTIFIER "${name}" id)
  if(NOT TARGET PkgConfig::${id})
    pkg_check_modules(${id} REQUIRED IMPORTED_TARGET GLOBAL ${name})
  endif()
  set(${result} PkgConfig::${id} PARENT_SCOPE)
endfunction()

# Documents are trees of small values. With this allocator they cost a third less than with the system's, which would
# otherwise take most of the time of a coach's tick; and it gives back what a match took. Sanitizers bring their own.
function(tn_use_fast_allocator target)
  if(NOT TN_SANITIZE)
    target_sources(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src/allocator.cpp)
    target_link_libraries(${target} PRIVATE -Wl,--push-state,--no-as-needed,-ljemalloc,--pop-state)
  endif()
endfunction()
