# cmake -DTO=FOLDER -P make-pictures.cmake: the program's own pictures, in the skin's colours.
cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/../skin/drawing.cmake)
file(GLOB drawings ${CMAKE_CURRENT_LIST_DIR}/*.svg)
foreach(drawing ${drawings})
  get_filename_component(name ${drawing} NAME_WE)
  draw_png(${drawing} ${name})
endforeach()
