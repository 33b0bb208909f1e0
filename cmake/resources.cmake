# Documents are compiled into the programs that read them, and found by their paths (base/core/resources.hpp).
# tn_embed(FOLDER TABLE SOURCES): those under FOLDER as the table of that name. Sources of generators and their inputs stay
# out: folders named "tools" and "sources".
function(tn_embed folder name result)
  file(GLOB_RECURSE documents CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/${folder} ${CMAKE_SOURCE_DIR}/${folder}/*)
  list(FILTER documents EXCLUDE REGEX "(^|/)(tools|sources)/|\\.md$|\\.gitkeep$")

  set(assembly "    .section .rodata\n")
  set(index 0)
  foreach(path IN LISTS documents)
    set(symbol ${name}_${index})
    string(APPEND assembly "    .global ${symbol}\n    .global ${symbol}_end\n    .balign 16\n"
      "${symbol}:\n    .incbin \"${CMAKE_SOURCE_DIR}/${folder}/${path}\"\n${symbol}_end:\n    .byte 0\n")
    string(APPEND declarations "extern const char ${symbol}[], ${symbol}_end[];\n")
    string(APPEND table "    {\"${path}\", ${symbol}, ${symbol}_end},\n")
    list(APPEND paths ${CMAKE_SOURCE_DIR}/${folder}/${path})
    math(EXPR index "${index} + 1")
  endforeach()
  string(APPEND assembly "    .section .note.GNU-stack,\"\",@progbits\n")

  set(sources ${CMAKE_BINARY_DIR}/resources/${name}.S ${CMAKE_BINARY_DIR}/resources/${name}.cpp)
  list(GET sources 0 assembled)
  list(GET sources 1 listed)
  file(CONFIGURE OUTPUT ${assembled} CONTENT "${assembly}" @ONLY)
  file(CONFIGURE OUTPUT ${listed} CONTENT
"#include \"base/core/resources.hpp\"
extern \"C\" {
${declarations}}
namespace tarnivel {
extern const EmbeddedResource ${name}[];
const EmbeddedResource ${name}[] = {
${table}    {nullptr, nullptr, nullptr}};
}
" @ONLY)
  set_source_files_properties(${assembled} PROPERTIES OBJECT_DEPENDS "${paths}")
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

tn_embed(resources embedded_resources TN_RESOURCE_SOURCES)
tn_embed(service/resources service_documents TN_SERVICE_DOCUMENTS)
