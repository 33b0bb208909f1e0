# What stands in for the world beside the program, for tests and benchmarks: a library for each layer that it needs, so
# that low tests stay small. What may be used from the library NAME up is named by support_from_NAME.
find_package(GTest REQUIRED)
set(support ${CMAKE_SOURCE_DIR}/tests/support)
tn_package(x11 x11)
tn_package(xtst xtst)
tn_package(xfixes xfixes)
tn_package(xrandr xrandr)
tn_package(pangocairo pangocairo)

# tn_add_support(NAME SOURCES.. LINKS TARGETS..)
function(tn_add_support name)
  cmake_parse_arguments(given "" "" "LINKS" ${ARGN})
  add_library(${name} STATIC ${given_UNPARSED_ARGUMENTS})
  target_precompile_headers(${name} REUSE_FROM tn_headers)
  target_link_libraries(${name} PUBLIC ${given_LINKS})
endfunction()

# tn_start_with(LIBRARY PROGRAM): it starts that program, whose path is its macro TN_PROGRAM, in capitals.
function(tn_start_with library program)
  string(TOUPPER TN_${program} macro)
  target_compile_definitions(${library} PRIVATE ${macro}="$<TARGET_FILE:${program}>")
  add_dependencies(${library} ${program})
endfunction()

file(GLOB sources CONFIGURE_DEPENDS ${support}/*.cpp)
tn_add_support(tn_test_support ${sources} LINKS tn_base_core GTest::gmock)
target_include_directories(tn_test_support PUBLIC ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(tn_test_support PRIVATE ${x11} ${xtst} ${xfixes} ${xrandr})
# Only this file knows where the checkout lies, so that the compiler cache serves the others for all checkouts.
set_source_files_properties(${support}/surroundings.cpp PROPERTIES
  COMPILE_DEFINITIONS TN_SOURCE_DIR="${CMAKE_SOURCE_DIR}")

# A window that is taken for the game's.
add_executable(scripted_game_window ${support}/game_window/program.cpp)
target_link_libraries(scripted_game_window PRIVATE ${x11})
tn_add_support(tn_game_window_support ${support}/game_window/scripted_game_window.cpp
  LINKS tn_test_support tn_platform_system)
tn_start_with(tn_game_window_support scripted_game_window)

# What the system tells of the machine's sleep and its desktop.
tn_package(gio-2.0 gio)
tn_add_support(tn_login_support ${support}/login/scripted_login.cpp LINKS tn_test_support tn_platform_system)
target_link_libraries(tn_login_support PRIVATE ${gio})
set(support_from_platform_system tn_game_window_support tn_login_support)

# What the network answers.
file(GLOB sources CONFIGURE_DEPENDS ${support}/net/*.cpp)
tn_add_support(tn_net_test_support ${sources} LINKS tn_test_support tn_platform_net)
set(support_from_platform_net tn_net_test_support)

# Pages that are shown.
file(GLOB sources CONFIGURE_DEPENDS ${support}/pages/*.cpp)
tn_add_support(tn_page_test_support ${sources} LINKS tn_test_support tn_platform_web_view)
set(support_from_platform_web_view tn_page_test_support)

# Pictures with texts in them.
tn_add_support(tn_drawn_text_support ${support}/drawn_text/drawn_text.cpp ${support}/drawn_text/drawn_offer.cpp
  LINKS tn_test_support tn_platform_capture)
target_link_libraries(tn_drawn_text_support PRIVATE ${pangocairo})
set(support_from_platform_ocr tn_drawn_text_support)

# A League client: a program that tests copy under its name.
add_executable(scripted_league_client ${support}/league_client/program.cpp)
target_precompile_headers(scripted_league_client REUSE_FROM tn_headers)
target_link_libraries(scripted_league_client PRIVATE tn_net_test_support)
tn_add_support(tn_league_client_support ${support}/league_client/scripted_league_client.cpp
  LINKS tn_test_support tn_platform_system)
tn_start_with(tn_league_client_support scripted_league_client)
# A backend at the address that the program was built for.
tn_add_support(tn_backend_support ${support}/backend/scripted_backend.cpp LINKS tn_net_test_support tn_services_settings)
set(support_from_services_settings tn_league_client_support tn_backend_support)

# A link to a League client whose answers are the test's.
tn_add_support(tn_client_link_support ${support}/client_link/running_link.cpp LINKS tn_net_test_support tn_services_lcu)
set(support_from_services_lcu tn_client_link_support)

# A sidecar that sees what the test says.
add_executable(scripted_sidecar ${support}/sidecar/program.cpp)
target_precompile_headers(scripted_sidecar REUSE_FROM tn_headers)
target_link_libraries(scripted_sidecar PRIVATE tn_platform_net)
tn_add_support(tn_sidecar_support ${support}/sidecar/scripted_sidecar.cpp LINKS tn_test_support)
tn_start_with(tn_sidecar_support scripted_sidecar)
set(support_from_services_sidecar tn_sidecar_support)

# The whole program, in a build whose pages can be read.
add_executable(tarnivel_for_tests ${support}/program/main.cpp ${support}/program/page_door.cpp
  ${support}/flush_watch.cpp)
target_precompile_headers(tarnivel_for_tests REUSE_FROM tn_headers)
target_include_directories(tarnivel_for_tests PRIVATE ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(tarnivel_for_tests PRIVATE tn_front_end ${TN_TOP_LIBRARY})
tn_use_fast_allocator(tarnivel_for_tests)
tn_add_support(tn_program_test_support ${support}/program/started_program.cpp ${support}/program/coached_match.cpp
  LINKS tn_league_client_support tn_net_test_support tn_game_window_support ${TN_TOP_LIBRARY})
tn_start_with(tn_program_test_support tarnivel_for_tests)

# An evening with matches.
file(GLOB sources CONFIGURE_DEPENDS ${support}/evening/*.cpp)
tn_add_support(tn_evening_support ${sources} LINKS tn_league_client_support tn_game_window_support tn_sidecar_support
  tn_backend_support tn_service tn_services_recording)

# A finished match, played once more to the coach alone.
file(GLOB sources CONFIGURE_DEPENDS ${support}/played_match/*.cpp)
list(FILTER sources EXCLUDE REGEX /main.cpp$)
tn_add_support(tn_played_match_support ${sources} LINKS tn_net_test_support tn_service tn_coach_runtime)
set(support_from_coach_runtime tn_played_match_support)

# For people: the program beside a match that only seems to be there.
file(GLOB sources CONFIGURE_DEPENDS ${support}/watch_match/*.cpp)
add_executable(watch_match ${sources})
target_precompile_headers(watch_match REUSE_FROM tn_headers)
target_link_libraries(watch_match PRIVATE tn_evening_support tn_played_match_support ${pangocairo} ${x11})
