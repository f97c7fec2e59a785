include(${CMAKE_CURRENT_LIST_DIR}/palette.cmake)

# Writes a drawing in today's colours, and again in double size for dense screens when asked to.
function(draw drawing name)
  file(READ ${drawing} svg)
  string(CONFIGURE "${svg}" svg @ONLY)
  file(WRITE ${TO}/${name}.svg "${svg}")
  if("DENSE" IN_LIST ARGN)
    string(REGEX MATCH "width=\"([0-9]+)\" height=\"([0-9]+)\" viewBox" size "${svg}")
    math(EXPR width "2 * ${CMAKE_MATCH_1}")
    math(EXPR height "2 * ${CMAKE_MATCH_2}")
    string(REPLACE "${size}" "width=\"${width}\" height=\"${height}\" viewBox" svg "${svg}")
    file(WRITE ${TO}/${name}@2x.svg "${svg}")
  endif()
endfunction()

# The same as NAME.png, and NAME@2x.png for dense screens.
function(draw_png drawing name)
  draw(${drawing} ${name} DENSE)
  foreach(picture ${name} ${name}@2x)
    execute_process(COMMAND ffmpeg -v error -y -i ${picture}.svg -frames:v 1 ${picture}.png
      WORKING_DIRECTORY ${TO} COMMAND_ERROR_IS_FATAL ANY)
    file(REMOVE ${TO}/${picture}.svg)
  endforeach()
endfunction()
