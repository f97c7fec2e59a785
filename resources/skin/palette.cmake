# Every colour of the window, once. Style sheet and drawings write @name@.
set(stage          "#0B0C0E")  # around pictures and menu pages
set(base           "#16181B")  # ground of the Burn page
set(bar            "#1B1E22")  # menu bar, page tabs, player controls, size strip
set(panel          "#202429")  # lists, dialogs, groups
set(raised         "#2B3037")  # buttons, list boxes, menus
set(raised-hover   "#363C45")
set(raised-pressed "#24282E")
set(field          "#14161A")  # text fields, tracks of switches
set(groove         "#3A414B")  # empty part of sliders and progress bars
set(line           "#30353D")  # separators, one pixel
set(edge           "#474E5A")  # borders of buttons, fields, dialogs; thumbs of scroll bars
set(text           "#E8EAED")
set(second         "#A8AEB8")  # captions, times, hints
set(off            "#666D79")  # disabled text and icons
set(icon           "#C3C8D0")
set(bright         "#FFFFFF")  # icons under the pointer, handles, the focus ring on the accent
set(accent         "#5FD0BF")  # main button, ticks, slider fill, focus ring, "done"
set(accent-hover   "#7FDECF")  # also links and small accent text
set(accent-pressed "#48B7A6")
set(ink            "#06231E")  # text and icons on the accent
set(selection      "#1E3F3B")  # ground of what is chosen
set(track          "#292E35")  # empty room on the disc
set(fill           "#2C6F67")  # used room on the disc
string(REPLACE "#" "#00" unseen ${fill})  # as "transparent", but not black for those who leave out how clear it is
set(played         "#8E98A6")  # part of a clip that has been played
set(warning        "#F2B84B")  # warnings, chapter marks
set(error          "#F0716A")  # errors, the disc's limit
set(error-ink      "#2B0B09")  # signs on the error colour
