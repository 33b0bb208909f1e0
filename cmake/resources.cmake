# Every document under resources/ is compiled into the program and found by its path (base/core/resources.hpp).
# Sources of generators and their inputs stay out: folders named "tools" and "sources".
file(GLOB_RECURSE TN_RESOURCES CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/resources ${CMAKE_SOURCE_DIR}/resources/*)
list(FILTER TN_RESOURCES EXCLUDE REGEX "(^|/)(tools|sources)/|\\.md$|\\.gitkeep$")

set(assembly "    .section .rodata\n")
set(table "")
set(paths "")
set(index 0)
foreach(path IN LISTS TN_RESOURCES)
  string(APPEND assembly "    .global tn_resource_${index}\n    .global tn_resource_${index}_end\n    .balign 16\n"
    "tn_resource_${index}:\n    .incbin \"${CMAKE_SOURCE_DIR}/resources/${path}\"\ntn_resource_${index}_end:\n    .byte 0\n")
  string(APPEND declarations "extern const char tn_resource_${index}[], tn_resource_${index}_end[];\n")
  string(APPEND table "    {\"${path}\", tn_resource_${index}, tn_resource_${index}_end},\n")
  list(APPEND paths ${CMAKE_SOURCE_DIR}/resources/${path})
  math(EXPR index "${index} + 1")
endforeach()
string(APPEND assembly "    .section .note.GNU-stack,\"\",@progbits\n")

file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/resources/resources.S CONTENT "${assembly}" @ONLY)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/resources/resource_table.cpp CONTENT
"#include \"base/core/resources.hpp\"
extern \"C\" {
${declarations}}
namespace tarnivel {
const EmbeddedResource embedded_resources[] = {
${table}    {nullptr, nullptr, nullptr}};
}
" @ONLY)
set_source_files_properties(${CMAKE_BINARY_DIR}/resources/resources.S PROPERTIES OBJECT_DEPENDS "${paths}")
set(TN_RESOURCE_SOURCES ${CMAKE_BINARY_DIR}/resources/resources.S ${CMAKE_BINARY_DIR}/resources/resource_table.cpp)
