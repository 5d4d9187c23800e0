# The translations are kept inside the program, for what is said outside of its pages.
file(GLOB language_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/ui/text/languages/*.json)
set(embedded_languages ${CMAKE_BINARY_DIR}/embedded_languages.cpp)
add_custom_command(
  OUTPUT ${embedded_languages}
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${PROJECT_SOURCE_DIR}/ui/text/languages -D OUTPUT=${embedded_languages}
          -D NAME=embedded_languages -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${language_files} ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  VERBATIM)
target_sources(quorva_texts PRIVATE ${embedded_languages})
