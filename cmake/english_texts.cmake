# Writes OUTPUT: what the core says in English, out of TYPES, where the program has printed it for the pages. It
# must also bear a file in the middle of a merge, or no program could be built to print it anew.
file(READ ${TYPES} types)
string(FIND "${types}" "export const phrases = {" begin)
string(SUBSTRING "${types}" ${begin} -1 texts)
string(REPLACE "export const phrases = " "" texts "${texts}")
string(REGEX REPLACE "\n(  //|[^ ])[^\n]*" "" texts "${texts}")
string(REPLACE "\n  \"" "\n  \"core." texts "${texts}")
string(REGEX REPLACE ",\n*$" "\n}\n" texts "${texts}")
file(WRITE ${OUTPUT} "${texts}")
