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
    get_source_file_property(own_flags ${source} COMPILE_DEFINITIONS)
    if(source MATCHES "^${CMAKE_SOURCE_DIR}/(src|service|tests|bench)/.*\\.cpp$" AND NOT own_flags)
      string(APPEND lines "${target} ${source}\n")
    endif()
  endforeach()
endforeach()
file(WRITE ${CMAKE_BINARY_DIR}/sources.txt "${lines}")
set_property(DIRECTORY ${CMAKE_SOURCE_DIR} APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/units.mjs)
execute_process(COMMAND node ${CMAKE_SOURCE_DIR}/cmake/units.mjs INPUT_FILE ${CMAKE_BINARY_DIR}/sources.txt
  OUTPUT_VARIABLE units COMMAND_ERROR_IS_FATAL ANY)

# CMake's own units name their sources by whole paths, so that the compiler cache would know them in one checkout alone.
string(REGEX MATCHALL "[^\n]+" units "${units}")
foreach(line IN LISTS units)
  string(REGEX MATCH "^([^ ]+) ([^ ]+) (.*)$" matched "${line}")
  set(target ${CMAKE_MATCH_1})
  set(unit ${CMAKE_BINARY_DIR}/units/${target}/${CMAKE_MATCH_2}.cpp)
  string(REPLACE " " ";" members "${CMAKE_MATCH_3}")
  set(text "")
  foreach(source IN LISTS members)
    string(REGEX REPLACE "^${CMAKE_SOURCE_DIR}/(src/|tests/|bench/)?" "" name ${source})
    string(APPEND text "#include \"${name}\"\n")
  endforeach()
  file(CONFIGURE OUTPUT ${unit} CONTENT "${text}" @ONLY)  # leaves a file alone that is right already
  target_sources(${target} PRIVATE ${unit})
  set_source_files_properties(${members} PROPERTIES HEADER_FILE_ONLY ON)
endforeach()
