# Everything that runs lies in one folder, laid out as installed. Libraries are found beside the programs.
set(PROGRAM_DIR ${PROJECT_BINARY_DIR}/discloom)

function(ship)
  set_target_properties(${ARGN} PROPERTIES
    RUNTIME_OUTPUT_DIRECTORY ${PROGRAM_DIR}
    LIBRARY_OUTPUT_DIRECTORY ${PROGRAM_DIR}
    BUILD_WITH_INSTALL_RPATH ON
    INSTALL_RPATH "$ORIGIN")
endfunction()

install(DIRECTORY ${PROGRAM_DIR}/ DESTINATION lib/discloom USE_SOURCE_PERMISSIONS)
install(CODE "file(MAKE_DIRECTORY \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/bin\")
  file(CREATE_LINK ../lib/discloom/authorapp \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/bin/authorapp\" SYMBOLIC)")
