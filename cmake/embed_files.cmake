# Writes the C++ file OUTPUT that holds every file below FOLDER; the function NAME answers them.
if(NOT NAME)
  set(NAME embedded_files)
endif()
file(GLOB_RECURSE files RELATIVE ${FOLDER} ${FOLDER}/*)
set(number 0)
foreach(file ${files})
  string(APPEND bytes "file_${number}: .incbin \"${FOLDER}/${file}\"\nfile_${number}_end: .byte 0\n")
  string(APPEND names "extern \"C\" const char file_${number}[], file_${number}_end[];\n")
  string(APPEND rows "    {\"/${file}\", file_${number}, file_${number}_end},\n")
  math(EXPR number "${number} + 1")
endforeach()

file(WRITE ${OUTPUT} "#include \"base/embedded_file.h\"

#include <span>
#include <vector>

asm(R\"(.pushsection .rodata
${bytes}.popsection)\");

${names}
namespace quorva {

std::span<const EmbeddedFile> ${NAME}() {
  static const std::vector<EmbeddedFile> files{
${rows}  };
  return files;
}

}  // namespace quorva
")
