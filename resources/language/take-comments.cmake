# cmake -DTEXTS=FILE.ts -P take-comments.cmake: a comment that isn't plain ASCII is the translation.
file(READ ${TEXTS} texts)
string(REGEX REPLACE
  "<comment>([^<]*[^ -~\n<][^<]*)</comment>([^/]*)<translation type=\"unfinished\"></translation>"
  "<comment>\\1</comment>\\2<translation>\\1</translation>" texts "${texts}")
file(WRITE ${TEXTS} "${texts}")
