# Builds every file below resources/ into the program, found by its path there.
file(GLOB_RECURSE resource_files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/resources ${CMAKE_SOURCE_DIR}/resources/*)
set(data ".section .rodata\n")
set(table "")
set(index 0)
foreach(file ${resource_files})
  string(APPEND data ".globl kdx_resource_${index}, kdx_resource_${index}_end\n"
    "kdx_resource_${index}: .incbin \"${CMAKE_SOURCE_DIR}/resources/${file}\"\nkdx_resource_${index}_end: .byte 0\n")
  string(APPEND externs "extern const char kdx_resource_${index}[], kdx_resource_${index}_end[];\n")
  string(APPEND table "    {\"${file}\", kdx_resource_${index}, kdx_resource_${index}_end},\n")
  math(EXPR index "${index} + 1")
endforeach()
string(APPEND data ".section .note.GNU-stack,\"\",%progbits\n")
file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/resources/data.S CONTENT "${data}")
file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/resources/table.cpp CONTENT
"#include \"platform/resource_table.h\"
extern \"C\" {
${externs}}
namespace kdx {
const ResourceEntry resourceTable[] = {
${table}    {nullptr, nullptr, nullptr}};
}
")
add_library(kdx_resources STATIC ${CMAKE_BINARY_DIR}/resources/data.S ${CMAKE_BINARY_DIR}/resources/table.cpp)
target_include_directories(kdx_resources PRIVATE src)
list(TRANSFORM resource_files PREPEND ${CMAKE_SOURCE_DIR}/resources/)
set_source_files_properties(${CMAKE_BINARY_DIR}/resources/data.S PROPERTIES OBJECT_DEPENDS "${resource_files}")
