# tests/ mirrors src/: the files of tests/base/core make the program base_core_tests and the test "base/core".
# Folders under tests/ that have no library of that name test the whole program and may use everything.

# Programs whose tests take long run in several parts at once, as the tests "folder/1", "folder/2" and so on.
set(parts_of_gallery 6)
set(parts_of_platform_web_view 2)

# The tests of the whole program run file by file, as "program/reminders" and so on, and files with many tests in parts:
# so no processor waits at the end for the others. Those with most tests begin first. Their programs start some two
# hundred times, which takes a tenth less when freed memory is used again sooner and fewer callers are noted.
set(most_starts 6)
function(tn_add_test_of_each_file environment)
  list(TRANSFORM environment REPLACE "^ASAN_OPTIONS=.*"
    "\\0:quarantine_size_mb=16:thread_local_quarantine_size_kb=64:malloc_context_size=8")
  foreach(source IN LISTS ARGN)
    cmake_path(GET source STEM file)
    string(REGEX REPLACE "_test$" "" name program/${file})
    file(STRINGS ${source} tests REGEX "^TEST")
    file(STRINGS ${source} repeated REGEX "^TEST_P")  # with two values each
    list(LENGTH tests count)
    list(LENGTH repeated more)
    math(EXPR count "${count} + ${more}")
    math(EXPR parts "(${count} + ${most_starts} - 1) / ${most_starts}")
    math(EXPR cost "1000 + ${count}")
    foreach(part RANGE 1 ${parts})
      if(parts EQUAL 0)  # a file without tests
        break()
      elseif(parts GREATER 1)
        set(number /${part})
      endif()
      math(EXPR index "${part} - 1")
      add_test(NAME ${name}${number} COMMAND program_tests)
      set_tests_properties(${name}${number} PROPERTIES COST ${cost} PROCESSORS 2  # who speaks does so in real time
        ENVIRONMENT "${environment};TN_TEST_FILE=${file};GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${index}")
    endforeach()
    unset(number)
  endforeach()
endfunction()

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
  if(folder STREQUAL program)
    tn_add_test_of_each_file("${environment}" ${sources})
    return()
  elseif(NOT parts_of_${name})
    add_test(NAME ${folder} COMMAND ${name}_tests)
    set_tests_properties(${folder} PROPERTIES ENVIRONMENT "${environment}")
    return()
  endif()
  foreach(part RANGE 1 ${parts_of_${name}})
    math(EXPR index "${part} - 1")
    add_test(NAME ${folder}/${part} COMMAND ${name}_tests)
    set_tests_properties(${folder}/${part} PROPERTIES COST 2000  # these begin first
      ENVIRONMENT "${environment};GTEST_TOTAL_SHARDS=${parts_of_${name}};GTEST_SHARD_INDEX=${index}")
  endforeach()
endfunction()

foreach(folder IN LISTS TN_LIBRARIES)
  string(REPLACE "/" "_" name ${folder})
  list(APPEND shared_support ${support_from_${name}})
  tn_add_tests(${folder} ${shared_support} tn_${name})
endforeach()
add_dependencies(platform_recorder_tests tarnivel_recorder)
tn_add_tests(architecture tn_base_core)
tn_add_tests(service tn_net_test_support tn_coach_reminders tn_service_checkout tn_service)
set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/service/with_service_test.cpp PROPERTIES
  COMPILE_DEFINITIONS TN_SERVICE="$<TARGET_FILE:tarnivel_service>")
add_dependencies(service_tests tarnivel_service)
tn_add_tests(installer-graphics installer_windows)
target_compile_definitions(installer-graphics_tests PRIVATE TN_INSTALLER_GRAPHICS="$<TARGET_FILE:TarnivelInstallerGraphics>")
add_dependencies(installer-graphics_tests TarnivelInstallerGraphics)
tn_add_tests(front_end tn_page_test_support tn_front_end ${TN_TOP_LIBRARY})
tn_add_tests(gallery tn_page_test_support)
target_compile_definitions(gallery_tests PRIVATE TN_GALLERY="${web}/gallery")
add_dependencies(gallery_tests tn_gallery)

tn_add_tests(program ${shared_support} tn_program_test_support)
add_dependencies(program_tests tarnivel_service)

# For people: what the coach tells the players of a finished match.
add_executable(hear_coach ${CMAKE_SOURCE_DIR}/tests/support/played_match/main.cpp)
target_precompile_headers(hear_coach REUSE_FROM tn_headers)
target_link_libraries(hear_coach PRIVATE tn_played_match_support)

# Every test NAME has a target NAME_tests that builds what it needs: for the pages' own tests the installed packages, for
# the last two nothing.
add_test(NAME web COMMAND npm --silent test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/web)
add_custom_target(web_tests)
add_dependencies(web_tests tn_front_end)
add_test(NAME resources COMMAND node --test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/resources/tools)
add_custom_target(resources_tests)
add_test(NAME format COMMAND ${CMAKE_SOURCE_DIR}/scripts/format --check)
add_custom_target(format_tests)
