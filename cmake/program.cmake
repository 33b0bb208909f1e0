# The desktop program.
if(EXISTS ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  add_executable(tarnivel_app ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  target_precompile_headers(tarnivel_app REUSE_FROM tn_headers)
  target_link_libraries(tarnivel_app PRIVATE tn_front_end ${TN_TOP_LIBRARY})
  tn_use_fast_allocator(tarnivel_app)
endif()

# The service for one machine, which ./run starts beside it.
file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/service/*.cpp)
list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
add_library(tn_service STATIC ${sources})
target_include_directories(tn_service PUBLIC ${CMAKE_SOURCE_DIR})
target_link_libraries(tn_service PUBLIC tn_platform_net)
add_executable(tarnivel_service ${CMAKE_SOURCE_DIR}/service/main.cpp)
target_link_libraries(tarnivel_service PRIVATE tn_service)
foreach(target IN ITEMS tn_service tarnivel_service)
  target_precompile_headers(${target} REUSE_FROM tn_headers)
endforeach()
