# The page inside the program. Link `ovr-ui`; the assembled files lie in ${CMAKE_BINARY_DIR}/ui.
#
# The compiler does not see what .incbin reads, so every file is named here. CONFIGURE_DEPENDS
# notices added and removed files at each build.
file(GLOB_RECURSE OVR_UI_FILES CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/ui/*)
file(GLOB OVR_UI_TOOLS CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/build-*.mjs)
find_program(NODE_PROGRAM NAMES node nodejs REQUIRED)

add_custom_command(
  OUTPUT ${CMAKE_BINARY_DIR}/ui.bin ${CMAKE_BINARY_DIR}/ui_tree.cpp
  COMMAND ${NODE_PROGRAM} ${CMAKE_SOURCE_DIR}/tools/build-ui.mjs ${CMAKE_BINARY_DIR}
  DEPENDS ${OVR_UI_FILES} ${OVR_UI_TOOLS} ${CMAKE_SOURCE_DIR}/package-lock.json
  COMMENT "Assembling the page"
  VERBATIM)

add_library(ovr-ui STATIC ${CMAKE_BINARY_DIR}/ui_tree.cpp)
set_source_files_properties(${CMAKE_BINARY_DIR}/ui_tree.cpp
  PROPERTIES OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/ui.bin)
target_include_directories(ovr-ui PRIVATE ${CMAKE_SOURCE_DIR})
target_compile_features(ovr-ui PRIVATE cxx_std_23)
