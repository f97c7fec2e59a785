# A floor's headers are included by the floor's name, "KavroBased/Files.h". Each name is a link in a
# folder of its own, and only targets that link the floor get that folder: nothing else can see it.
function(publish_headers target name folder)
  set(root ${PROJECT_BINARY_DIR}/headers/${name})
  file(MAKE_DIRECTORY ${root})
  file(CREATE_LINK ${folder} ${root}/${name} SYMBOLIC)
  target_include_directories(${target} INTERFACE ${root})
  get_target_property(type ${target} TYPE)
  if(NOT type STREQUAL "INTERFACE_LIBRARY")
    target_include_directories(${target} PRIVATE ${root})
  endif()
endfunction()

# All sources below the named folders of this directory; a new file needs no edit here.
macro(sources_below variable)
  set(patterns)
  foreach(name ${ARGN})
    get_filename_component(folder ${name} ABSOLUTE)
    list(APPEND patterns ${folder}/*.cpp ${folder}/*.h)
  endforeach()
  file(GLOB_RECURSE ${variable} CONFIGURE_DEPENDS ${patterns})
endmacro()

# Has Qt's tools look at a target's headers and forms. By itself CMake would overlook a header that is new.
function(with_forms target)
  file(CONFIGURE OUTPUT ${target}-sources.txt CONTENT "${ARGN}")
  set_target_properties(${target} PROPERTIES AUTOMOC ON AUTOUIC ON
    AUTOGEN_TARGET_DEPENDS ${CMAKE_CURRENT_BINARY_DIR}/${target}-sources.txt)
endfunction()
