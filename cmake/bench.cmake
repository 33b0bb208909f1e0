# Benchmarks of what must be fast: one program over everything in bench/.
file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*.cpp)
if(sources)
  find_package(benchmark REQUIRED)
  add_executable(tarnivel_bench ${sources} ${CMAKE_SOURCE_DIR}/tests/support/net/raw_socket.cpp
                 ${CMAKE_SOURCE_DIR}/tests/support/net/scripted_http.cpp ${CMAKE_SOURCE_DIR}/tests/support/display.cpp
                 ${CMAKE_SOURCE_DIR}/tests/support/drawn_text/drawn_text.cpp
                 ${CMAKE_SOURCE_DIR}/tests/support/drawn_text/drawn_offer.cpp)
  target_include_directories(tarnivel_bench PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_precompile_headers(tarnivel_bench REUSE_FROM tn_headers)
  target_include_directories(tarnivel_bench PRIVATE ${CMAKE_SOURCE_DIR}/bench)
  tn_package(simdjson simdjson)
  tn_package(x11 x11)
  tn_package(xtst xtst)
  tn_package(pangocairo pangocairo)
  tn_package(libavutil libavutil)
  target_link_libraries(tarnivel_bench PRIVATE ${TN_TOP_LIBRARY} benchmark::benchmark ${simdjson} ${x11} ${xtst}
    ${pangocairo} ${libavutil})
  tn_use_fast_allocator(tarnivel_bench)
endif()
