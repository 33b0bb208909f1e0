# The desktop program.
if(EXISTS ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  add_executable(tarnivel_app ${CMAKE_SOURCE_DIR}/src/app/main.cpp)
  target_precompile_headers(tarnivel_app REUSE_FROM tn_headers)
  target_link_libraries(tarnivel_app PRIVATE tn_front_end ${TN_TOP_LIBRARY})
  tn_use_fast_allocator(tarnivel_app)
endif()

# Its recorder, a program beside it. Whatever links the library that records matches has it there.
add_executable(tarnivel_recorder ${CMAKE_SOURCE_DIR}/src/platform/recorder/main.cpp)
target_precompile_headers(tarnivel_recorder REUSE_FROM tn_headers)
target_link_libraries(tarnivel_recorder PRIVATE tn_platform_recorder)
add_dependencies(tn_services_recording tarnivel_recorder)

# What pages' processes load beside it. Those aren't ours, so it brings nothing of our own with it.
set(late_graphics ${CMAKE_SOURCE_DIR}/src/platform/web_view/late_graphics)
add_library(late_graphics MODULE ${late_graphics}/main.cpp)
target_compile_options(late_graphics PRIVATE -fvisibility=hidden -fno-exceptions -fno-sanitize=all)
target_link_options(late_graphics PRIVATE -fno-sanitize=all)
set_target_properties(late_graphics PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/late_graphics)
configure_file(${late_graphics}/vendor.json ${CMAKE_BINARY_DIR}/late_graphics/vendor.json COPYONLY)
add_dependencies(tn_platform_web_view late_graphics)

# The service for one machine, which ./run starts beside it.
file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/service/*.cpp)
list(FILTER sources EXCLUDE REGEX "/main\\.cpp$|/service/learning/")
add_library(tn_service STATIC ${sources} ${TN_SERVICE_DOCUMENTS})
target_include_directories(tn_service PUBLIC ${CMAKE_SOURCE_DIR})
target_link_libraries(tn_service PUBLIC tn_platform_net)
add_executable(tarnivel_service ${CMAKE_SOURCE_DIR}/service/main.cpp)
target_link_libraries(tarnivel_service PRIVATE tn_service)

# For people: what the service understands of sentences in a file. scripts/learn has it learn the known ones anew.
set(learning ${CMAKE_SOURCE_DIR}/service/learning)
file(GLOB sources CONFIGURE_DEPENDS ${learning}/*.cpp)
list(REMOVE_ITEM sources ${learning}/checkout.cpp)
add_library(tn_service_checkout STATIC EXCLUDE_FROM_ALL ${learning}/checkout.cpp)
# Only this file knows where the checkout lies, so that the compiler cache serves the others for all checkouts.
set_source_files_properties(${learning}/checkout.cpp PROPERTIES COMPILE_DEFINITIONS TN_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
target_include_directories(tn_service_checkout PUBLIC ${CMAKE_SOURCE_DIR})
add_executable(read_sentences EXCLUDE_FROM_ALL ${sources})
target_link_libraries(read_sentences PRIVATE tn_service_checkout tn_service)
foreach(target IN ITEMS tn_service tarnivel_service tn_service_checkout read_sentences)
  target_precompile_headers(${target} REUSE_FROM tn_headers)
endforeach()
