# The desktop program.
if(EXISTS ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  add_executable(tarnivel_app ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  target_precompile_headers(tarnivel_app REUSE_FROM tn_headers)
  target_link_libraries(tarnivel_app PRIVATE tn_front_end ${TN_TOP_LIBRARY})
  tn_use_fast_allocator(tarnivel_app)
endif()
