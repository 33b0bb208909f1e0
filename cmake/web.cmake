# The front end's pages as a library, tn_front_end: npm builds them when something under web/ has changed, and what it
# built is compiled into the program. Only what links it needs npm.
file(GLOB web_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/web/*.*)
file(GLOB_RECURSE web_deep_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/web/src/* ${CMAKE_SOURCE_DIR}/web/public/*)
list(FILTER web_deep_sources EXCLUDE REGEX "(\\.test\\.tsx?|/samples\\.tsx)$")
foreach(document catalog/champions reminders/item_catalogue reminders/item_categories reminders/conditions
    reminders/speech_placeholders web_view/events)
  list(APPEND web_deep_sources ${CMAKE_SOURCE_DIR}/resources/${document}.json)
endforeach()

set(web ${CMAKE_BINARY_DIR}/web)
add_custom_command(OUTPUT ${web}/front_end.S ${web}/front_end.cpp
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/build-web ${web}
  DEPENDS ${web_sources} ${web_deep_sources} ${CMAKE_SOURCE_DIR}/scripts/build-web
  COMMENT "Building the pages" VERBATIM)
add_library(tn_front_end STATIC EXCLUDE_FROM_ALL ${web}/front_end.S ${web}/front_end.cpp)
target_precompile_headers(tn_front_end REUSE_FROM tn_headers)
target_link_libraries(tn_front_end PUBLIC tn_headers)

# The gallery shows every page and component in each of its states. Only its test needs it.
file(GLOB_RECURSE gallery_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/web/gallery/* ${CMAKE_SOURCE_DIR}/looks/*.png ${CMAKE_SOURCE_DIR}/web/src/*samples.tsx)
set(gallery ${web}/gallery/gallery/index.html)
add_custom_command(OUTPUT ${gallery}
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/build-web ${web} gallery
  DEPENDS ${gallery_sources} ${web_sources} ${web_deep_sources} ${CMAKE_SOURCE_DIR}/scripts/build-web
  COMMENT "Building the gallery" VERBATIM)
add_custom_target(tn_gallery DEPENDS ${gallery})
