# Recordings keep which sources the program was built from. Builds of tests don't follow every commit: all of them would
# have to be linked anew.
execute_process(COMMAND git -C ${CMAKE_SOURCE_DIR} rev-parse HEAD --git-path logs/HEAD
  OUTPUT_VARIABLE answer OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
set(commit 0000000000000000000000000000000000000000)
if(answer MATCHES "^([0-9a-f]+)\n(.*)$")
  set(commit ${CMAKE_MATCH_1})
  get_filename_component(log ${CMAKE_MATCH_2} ABSOLUTE BASE_DIR ${CMAKE_SOURCE_DIR})
  if(NOT TN_TESTS AND EXISTS ${log})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${log})
  endif()
endif()
set(TN_SOURCE_COMMIT ${CMAKE_BINARY_DIR}/source_commit.cpp)
file(CONFIGURE OUTPUT ${TN_SOURCE_COMMIT} CONTENT
"#include \"platform/system/source_commit.hpp\"
const std::string_view tarnivel::program_source_commit = \"${commit}\";
" @ONLY)
