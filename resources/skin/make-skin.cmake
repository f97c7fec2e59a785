# cmake -DTO=FOLDER -P make-skin.cmake: makes the skin out of the palette, the drawings and the style sheet.
cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/drawing.cmake)
set(from ${CMAKE_CURRENT_LIST_DIR})

# One drawing for each icon; its colour carries the state.
function(draw_icon drawing state icon)
  get_filename_component(name ${drawing} NAME_WE)
  draw(${drawing} icons/${name}${state})
endfunction()
file(GLOB drawings ${from}/icons/*.svg)
foreach(drawing ${drawings})
  draw_icon(${drawing} "" ${icon})
  draw_icon(${drawing} -hover ${bright})
  draw_icon(${drawing} -on ${accent})
  draw_icon(${drawing} -off ${off})
  draw_icon(${drawing} -ink ${ink})
endforeach()

# Check boxes and radio buttons: rim, ground and mark, and a ring around them while they have the focus.
foreach(control check radio)
  macro(control_state name)
    set(ring none)
    set(fit "")
    draw(${from}/controls/${control}.svg controls/${control}-${name})
    set(ring ${accent-hover})
    set(fit "translate(2.6,2.6) scale(.711)")
    draw(${from}/controls/${control}.svg controls/${control}-${name}-focus)
  endmacro()
  set(rim ${off})
  set(ground ${field})
  set(mark none)
  control_state(0)
  set(rim ${accent-hover})
  control_state(0-hover)
  set(rim ${groove})
  set(ground none)
  control_state(0-off)
  set(ground ${groove})
  set(mark ${off})
  control_state(1-off)
  set(rim ${accent})
  set(ground ${accent})
  set(mark ${ink})
  control_state(1)
endforeach()

# Pictures that widgets load themselves.
file(GLOB drawings ${from}/pictures/*.svg)
foreach(drawing ${drawings})
  get_filename_component(name ${drawing} NAME_WE)
  draw(${drawing} pictures/${name} DENSE)
endforeach()

# The player shows this one while nothing is chosen. It loads it as it is, so it can't be a drawing.
draw_png(${from}/start.svg start)

# A turning ring in two sizes: what runs, and what is waited for. GIF has no soft edges, so it lies on the panel.
function(draw_ring name size)
  foreach(frame RANGE 11)
    math(EXPR angle "30 * ${frame}")
    draw(${from}/ring.svg ring-${frame})
  endforeach()
  execute_process(COMMAND ffmpeg -v error -y -framerate 12 -width ${size} -i ring-%d.svg -vf
    split[a][b]\;[a]palettegen=reserve_transparent=0[p]\;[b][p]paletteuse=dither=none pictures/${name}.gif
    WORKING_DIRECTORY ${TO} COMMAND_ERROR_IS_FATAL ANY)
  file(GLOB frames ${TO}/ring-*.svg)
  file(REMOVE ${frames})
endfunction()
draw_ring(running 16)
draw_ring(running@2x 32)
draw_ring(waiting 32)
draw_ring(waiting@2x 64)

# A question is waiting: two soft notes, the second a fourth higher, in less than half a second.
function(ring_bell)
  set(first "(1-exp(-300*t))*exp(-10*t)*sin(2*PI*659*t)")
  string(REPLACE "t)" "(t-0.11))" next "(1-exp(-300*t))*exp(-10*t)*sin(2*PI*880*t)")
  execute_process(COMMAND ffmpeg -v error -y -f lavfi -i
    "aevalsrc='0.2*(${first}+gt(t,0.11)*${next})':s=44100:d=0.48,afade=out:st=0.4:d=0.08" notification.wav
    WORKING_DIRECTORY ${TO} COMMAND_ERROR_IS_FATAL ANY)
endfunction()
ring_bell()

# The style sheet, and the rules that all picture buttons share.
file(READ ${from}/skin.css css)
string(CONFIGURE "${css}" css @ONLY)
set(url "url(\"%skinpath%/icons")
set(all)
file(STRINGS ${from}/buttons.txt rows REGEX "^[^#]")
foreach(row ${rows})
  string(REGEX REPLACE " +" ";" row "${row}")
  list(GET row 0 window)
  list(GET row 1 button)
  list(GET row 2 outer)
  list(GET row 3 size)
  list(GET row 4 picture)
  set(b "${window} #${button}")
  math(EXPR padding "(${outer} - ${size}) / 2 - 2")
  set(radius 8)
  if(outer LESS 28)
    set(radius 6)
  endif()
  list(APPEND all "${b}")
  string(APPEND css "
${b} { min-width:${size}px; max-width:${size}px; min-height:${size}px; max-height:${size}px; padding:${padding}px; border-radius:${radius}px; image:${url}/${picture}.svg\") }")
  list(LENGTH row columns)
  if(columns EQUAL 5)
    string(APPEND css "
${b}:checked { background:${selection}; image:${url}/${picture}-on.svg\") }")
  endif()
  string(APPEND css "
${b}:hover:!pressed { image:${url}/${picture}-hover.svg\") }
${b}:disabled { image:${url}/${picture}-off.svg\") }")
  if(columns GREATER 5)
    list(GET row 5 checked)
    string(APPEND css "
${b}:checked { image:${url}/${checked}.svg\") }
${b}:checked:hover:!pressed { image:${url}/${checked}-hover.svg\") }
${b}:checked:disabled { image:${url}/${checked}-off.svg\") }")
  endif()
endforeach()
function(shared state rule)
  list(TRANSFORM all APPEND "${state}" OUTPUT_VARIABLE selectors)
  list(JOIN selectors ",\n" selectors)
  set(shared "${shared}${selectors} { ${rule} }\n" PARENT_SCOPE)
endfunction()
shared("" "border:2px solid transparent; background:transparent")
shared(":hover" "background:${raised-hover}")
shared(":pressed" "background:${raised-pressed}")
shared(":focus" "border-color:${accent}")
string(REPLACE "/* picture buttons */" "${shared}" css "${css}")
file(WRITE ${TO}/skin.css "${css}\n")
