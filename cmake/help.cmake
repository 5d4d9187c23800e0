# What the assistant reads about the pages is kept inside the program.
file(GLOB help_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/assistant/help/*.md)
set(embedded_help ${CMAKE_BINARY_DIR}/embedded_help.cpp)
add_custom_command(
  OUTPUT ${embedded_help}
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${PROJECT_SOURCE_DIR}/src/assistant/help -D OUTPUT=${embedded_help} -D NAME=help_files
          -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${help_files} ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  VERBATIM)
target_sources(quorva_assistant PRIVATE ${embedded_help})
