set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
# Sources are named in the log as they are in the tree, however the build tool calls them.
file(RELATIVE_PATH up ${PROJECT_BINARY_DIR} ${PROJECT_SOURCE_DIR})
add_compile_options(-Wall -Wextra -ffile-prefix-map=${PROJECT_SOURCE_DIR}/= -fmacro-prefix-map=${up}=)

# Compilers and libraries that came after this code warn of more. That must not lock out who only wants to
# start the program, so warnings stop nobody but who asks for it.
set(CMAKE_COMPILE_WARNING_AS_ERROR "$ENV{STOP_AT_WARNINGS}")
add_compile_options(-Wno-error=deprecated-declarations)

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

set(SANITIZE "" CACHE STRING "What -fsanitize= gets, such as address,undefined")
if(SANITIZE)
  add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer -g1)
  add_link_options(-fsanitize=${SANITIZE})
endif()
