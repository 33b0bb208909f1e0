# Benchmarks of what must be fast: one program over all files of bench/, and one that weighs the whole program.
find_package(benchmark REQUIRED)
file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*.cpp)
add_executable(tarnivel_bench ${sources})
target_precompile_headers(tarnivel_bench REUSE_FROM tn_headers)
target_include_directories(tarnivel_bench PRIVATE ${CMAKE_SOURCE_DIR}/bench)
tn_package(simdjson simdjson)
tn_package(libavutil libavutil)
target_link_libraries(tarnivel_bench PRIVATE tn_net_test_support tn_drawn_text_support ${TN_TOP_LIBRARY}
  benchmark::benchmark ${simdjson} ${x11} ${libavutil})
tn_use_fast_allocator(tarnivel_bench)

tn_package(webkit2gtk-4.1 web_view)
add_executable(bare_window ${CMAKE_SOURCE_DIR}/bench/weigh/bare_window.cpp)
target_link_libraries(bare_window PRIVATE ${web_view})
add_executable(weigh ${CMAKE_SOURCE_DIR}/bench/weigh/main.cpp ${CMAKE_SOURCE_DIR}/bench/weigh/footprint.cpp
  ${CMAKE_SOURCE_DIR}/bench/weigh/companion.cpp ${CMAKE_SOURCE_DIR}/bench/weigh/lobby.cpp)
target_precompile_headers(weigh REUSE_FROM tn_headers)
target_include_directories(weigh PRIVATE ${CMAKE_SOURCE_DIR}/bench)
target_link_libraries(weigh PRIVATE tn_evening_support tn_program_test_support)
tn_start_with(weigh bare_window)
