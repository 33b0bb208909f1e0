# The library that gives an installer's pages their look, and the windows in memory that it is tried on. No part of the
# program: it is built for its tests, or when asked for.
set(folder ${CMAKE_SOURCE_DIR}/installer-graphics)
tn_package(cairo cairo)
tn_package(pangocairo pangocairo)
tn_package(gdk-3.0 gdk)

file(GLOB sources CONFIGURE_DEPENDS ${folder}/windows/*.cpp)
add_library(installer_windows SHARED EXCLUDE_FROM_ALL ${sources})
target_include_directories(installer_windows PUBLIC ${folder})
target_link_libraries(installer_windows PUBLIC ${cairo})

file(GLOB sources CONFIGURE_DEPENDS ${folder}/plugin/*.cpp)
add_library(TarnivelInstallerGraphics MODULE EXCLUDE_FROM_ALL ${sources})
set_target_properties(TarnivelInstallerGraphics PROPERTIES PREFIX "" CXX_VISIBILITY_PRESET hidden)
target_link_libraries(TarnivelInstallerGraphics PRIVATE installer_windows ${pangocairo} ${gdk})
