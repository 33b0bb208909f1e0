# tests/ mirrors src/: the files of tests/base/core make the program base_core_tests and the test "base/core".
# Folders under tests/ that have no library of that name test the whole program and may use everything.
find_package(GTest REQUIRED)

# What tests share: a library for each layer that it needs, so that low tests stay small.
file(GLOB support_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/support/*.cpp)
add_library(tn_test_support STATIC ${support_sources})
target_precompile_headers(tn_test_support REUSE_FROM tn_headers)
target_include_directories(tn_test_support PUBLIC ${CMAKE_SOURCE_DIR}/tests)
tn_package(x11 x11)
tn_package(xtst xtst)
# Only this file knows where the checkout lies, so that the compiler cache serves the others for all checkouts.
set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/support/surroundings.cpp PROPERTIES
  COMPILE_DEFINITIONS TN_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
target_link_libraries(tn_test_support PUBLIC tn_base_core GTest::gmock PRIVATE ${x11} ${xtst})

# Programs whose tests take long run in several parts at once, as the tests "folder/1", "folder/2" and so on.
set(parts_of_program 10)
set(parts_of_gallery 4)
set(parts_of_platform_web_view 2)

function(tn_add_tests folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  string(REPLACE "/" "_" name ${folder})
  add_executable(${name}_tests ${sources})
  target_precompile_headers(${name}_tests REUSE_FROM tn_headers)
  list(GET ARGN -1 library)
  get_target_property(packages ${library} LINK_LIBRARIES)  # a test may use what its library uses
  target_link_libraries(${name}_tests PRIVATE ${ARGN} tn_test_support ${packages})
  # What libraries do that aren't compiled with the thread sanitizer, it can't judge.
  set(environment ASAN_OPTIONS=detect_stack_use_after_return=0
    TSAN_OPTIONS=ignore_noninstrumented_modules=1:suppressions=${CMAKE_SOURCE_DIR}/tests/races.txt
    LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/leaks.txt:print_suppressions=0)
  if(NOT parts_of_${name})
    add_test(NAME ${folder} COMMAND ${name}_tests)
    set_tests_properties(${folder} PROPERTIES TIMEOUT 300 ENVIRONMENT "${environment}")
    return()
  endif()
  foreach(part RANGE 1 ${parts_of_${name}})
    math(EXPR index "${part} - 1")
    add_test(NAME ${folder}/${part} COMMAND ${name}_tests)
    set_tests_properties(${folder}/${part} PROPERTIES TIMEOUT 900 COST 1000 PROCESSORS 2  # these begin first, and show pages
      ENVIRONMENT "${environment};GTEST_TOTAL_SHARDS=${parts_of_${name}};GTEST_SHARD_INDEX=${index}")
  endforeach()
endfunction()

foreach(folder IN LISTS TN_LIBRARIES)
  string(REPLACE "/" "_" name ${folder})
  if(folder STREQUAL "platform/system")
    # From here up, tests can have a window that is taken for the game's.
    add_executable(scripted_game_window ${CMAKE_SOURCE_DIR}/tests/support/game_window/program.cpp)
    target_link_libraries(scripted_game_window PRIVATE ${x11})
    add_library(tn_game_window_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/game_window/scripted_game_window.cpp)
    target_precompile_headers(tn_game_window_support REUSE_FROM tn_headers)
    target_link_libraries(tn_game_window_support PUBLIC tn_test_support tn_platform_system)
    target_compile_definitions(tn_game_window_support
      PRIVATE TN_SCRIPTED_GAME_WINDOW="$<TARGET_FILE:scripted_game_window>")
    add_dependencies(tn_game_window_support scripted_game_window)
    list(APPEND shared_support tn_game_window_support)
  endif()
  if(folder STREQUAL "platform/net")
    # From here up, tests can script what the network answers.
    file(GLOB net_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/support/net/*.cpp)
    add_library(tn_net_test_support STATIC ${net_sources})
    target_precompile_headers(tn_net_test_support REUSE_FROM tn_headers)
    target_link_libraries(tn_net_test_support PUBLIC tn_test_support tn_platform_net)
    list(APPEND shared_support tn_net_test_support)
  endif()
  if(folder STREQUAL "platform/web_view")
    # From here up, tests can show pages.
    file(GLOB page_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/support/pages/*.cpp)
    add_library(tn_page_test_support STATIC ${page_sources})
    target_precompile_headers(tn_page_test_support REUSE_FROM tn_headers)
    target_link_libraries(tn_page_test_support PUBLIC tn_test_support tn_platform_web_view)
    list(APPEND shared_support tn_page_test_support)
  endif()
  if(folder STREQUAL "services/settings")
    # From here up, tests can start a League client: a program that they copy under its name.
    add_executable(scripted_league_client ${CMAKE_SOURCE_DIR}/tests/support/league_client/program.cpp)
    target_precompile_headers(scripted_league_client REUSE_FROM tn_headers)
    target_link_libraries(scripted_league_client PRIVATE tn_net_test_support)
    add_library(tn_league_client_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/league_client/scripted_league_client.cpp)
    target_precompile_headers(tn_league_client_support REUSE_FROM tn_headers)
    target_link_libraries(tn_league_client_support PUBLIC tn_test_support tn_platform_system)
    target_compile_definitions(tn_league_client_support
      PRIVATE TN_SCRIPTED_LEAGUE_CLIENT="$<TARGET_FILE:scripted_league_client>")
    add_dependencies(tn_league_client_support scripted_league_client)
    list(APPEND shared_support tn_league_client_support)
    # A backend at the address that the program was built for.
    add_library(tn_backend_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/backend/scripted_backend.cpp)
    target_precompile_headers(tn_backend_support REUSE_FROM tn_headers)
    target_link_libraries(tn_backend_support PUBLIC tn_net_test_support tn_services_settings)
    list(APPEND shared_support tn_backend_support)
  endif()
  if(folder STREQUAL "services/lcu")
    # From here up, tests can have a link to a League client whose answers are theirs.
    add_library(tn_client_link_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/client_link/running_link.cpp)
    target_precompile_headers(tn_client_link_support REUSE_FROM tn_headers)
    target_link_libraries(tn_client_link_support PUBLIC tn_net_test_support tn_services_lcu)
    list(APPEND shared_support tn_client_link_support)
  endif()
  if(folder STREQUAL "services/sidecar")
    # From here up, tests can have a sidecar that sees what they say.
    add_executable(scripted_sidecar ${CMAKE_SOURCE_DIR}/tests/support/sidecar/program.cpp)
    target_precompile_headers(scripted_sidecar REUSE_FROM tn_headers)
    target_link_libraries(scripted_sidecar PRIVATE tn_platform_net)
    add_library(tn_sidecar_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/sidecar/scripted_sidecar.cpp)
    target_precompile_headers(tn_sidecar_support REUSE_FROM tn_headers)
    target_link_libraries(tn_sidecar_support PUBLIC tn_test_support)
    target_compile_definitions(tn_sidecar_support PRIVATE TN_SCRIPTED_SIDECAR="$<TARGET_FILE:scripted_sidecar>")
    add_dependencies(tn_sidecar_support scripted_sidecar)
    list(APPEND shared_support tn_sidecar_support)
  endif()
  if(folder STREQUAL "platform/ocr")
    # From here up, tests can have pictures with texts in them.
    tn_package(pangocairo pangocairo)
    add_library(tn_drawn_text_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/drawn_text/drawn_text.cpp
                ${CMAKE_SOURCE_DIR}/tests/support/drawn_text/drawn_offer.cpp)
    target_precompile_headers(tn_drawn_text_support REUSE_FROM tn_headers)
    target_link_libraries(tn_drawn_text_support PUBLIC tn_test_support tn_platform_capture PRIVATE ${pangocairo})
    list(APPEND shared_support tn_drawn_text_support)
  endif()
  tn_add_tests(${folder} ${shared_support} tn_${name})
endforeach()
tn_add_tests(architecture tn_base_core)
tn_add_tests(service tn_net_test_support tn_service)
set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/service/with_service_test.cpp PROPERTIES
  COMPILE_DEFINITIONS TN_SERVICE="$<TARGET_FILE:tarnivel_service>")
add_dependencies(service_tests tarnivel_service)
tn_add_tests(front_end tn_page_test_support tn_front_end ${TN_TOP_LIBRARY})
tn_add_tests(gallery tn_page_test_support)
target_compile_definitions(gallery_tests PRIVATE TN_GALLERY="${web}/gallery")
add_dependencies(gallery_tests tn_gallery)

# Tests of the whole program. They start a build of it whose pages they can read.
set(support ${CMAKE_SOURCE_DIR}/tests/support/program)
add_executable(tarnivel_for_tests ${support}/main.cpp ${support}/page_door.cpp)
target_precompile_headers(tarnivel_for_tests REUSE_FROM tn_headers)
target_include_directories(tarnivel_for_tests PRIVATE ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(tarnivel_for_tests PRIVATE tn_front_end ${TN_TOP_LIBRARY})
add_library(tn_program_test_support STATIC ${support}/started_program.cpp ${support}/coached_match.cpp)
target_precompile_headers(tn_program_test_support REUSE_FROM tn_headers)
target_compile_definitions(tn_program_test_support PRIVATE TN_PROGRAM_FOR_TESTS="$<TARGET_FILE:tarnivel_for_tests>")
target_link_libraries(tn_program_test_support PUBLIC ${shared_support} ${TN_TOP_LIBRARY})
add_dependencies(tn_program_test_support tarnivel_for_tests)
tn_add_tests(program ${shared_support} tn_program_test_support)
add_dependencies(program_tests tarnivel_service)

# For people: the program beside a match that only seems to be there.
file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/support/watch_match/*.cpp)
add_executable(watch_match ${sources})
target_precompile_headers(watch_match REUSE_FROM tn_headers)
target_link_libraries(watch_match PRIVATE ${shared_support} ${TN_TOP_LIBRARY})

# Every test NAME has a target NAME_tests that builds what it needs: for the pages' own tests the installed packages, for
# the last two nothing.
add_test(NAME web COMMAND npm --silent test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/web)
add_custom_target(web_tests)
add_dependencies(web_tests tn_front_end)
add_test(NAME resources COMMAND node --test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/resources/tools)
add_custom_target(resources_tests)
add_test(NAME format COMMAND ${CMAKE_SOURCE_DIR}/scripts/format --check)
add_custom_target(format_tests)
