# For a run of everything from nothing: several sources are compiled as one, which halves the time. After a change that
# would take longer, so it is off by default.
if(NOT TN_UNITS)
  return()
endif()

set(lines "")
get_property(targets DIRECTORY PROPERTY BUILDSYSTEM_TARGETS)
# Sources of the first one take long one by one. Together, those of the other would bring the libraries for videos into every
# program.
list(REMOVE_ITEM targets tn_headers tn_platform_net tn_platform_recorder)
foreach(target IN LISTS targets)
  get_target_property(sources ${target} SOURCES)
  foreach(source IN LISTS sources)
    if(source MATCHES "^${CMAKE_SOURCE_DIR}/(src|tests)/.*\\.cpp$")
      string(APPEND lines "${target} ${source}\n")
    endif()
  endforeach()
endforeach()
file(WRITE ${CMAKE_BINARY_DIR}/sources.txt "${lines}")
set_property(DIRECTORY ${CMAKE_SOURCE_DIR} APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/units.mjs)
execute_process(COMMAND node ${CMAKE_SOURCE_DIR}/cmake/units.mjs INPUT_FILE ${CMAKE_BINARY_DIR}/sources.txt
  OUTPUT_VARIABLE units COMMAND_ERROR_IS_FATAL ANY)

string(REGEX MATCHALL "[^\n]+" units "${units}")
foreach(line IN LISTS units)
  string(REGEX MATCH "^(.*) (.*)$" matched "${line}")
  set_source_files_properties(${CMAKE_MATCH_1} PROPERTIES UNITY_GROUP ${CMAKE_MATCH_2})
endforeach()
set_target_properties(${targets} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
