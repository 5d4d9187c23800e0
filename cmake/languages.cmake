# The translations are kept inside the program, for what is said outside of its pages. English has what the core says.
# So are the words by which a wish is read.
file(GLOB wish_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/ui/text/wishes/*.json)
file(GLOB language_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/ui/text/languages/*.json)
set(types ${PROJECT_SOURCE_DIR}/ui/generated/commands.ts)
set(languages ${CMAKE_BINARY_DIR}/languages)
set(embedded_languages ${CMAKE_BINARY_DIR}/embedded_languages.cpp)
add_custom_command(
  OUTPUT ${embedded_languages}
  COMMAND ${CMAKE_COMMAND} -E make_directory ${languages}/wishes
  COMMAND ${CMAKE_COMMAND} -E copy ${language_files} ${languages}
  COMMAND ${CMAKE_COMMAND} -E copy ${wish_files} ${languages}/wishes
  COMMAND ${CMAKE_COMMAND} -D TYPES=${types} -D OUTPUT=${languages}/en.json
          -P ${PROJECT_SOURCE_DIR}/cmake/english_texts.cmake
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${languages} -D OUTPUT=${embedded_languages}
          -D NAME=embedded_languages -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${language_files} ${wish_files} ${types} ${PROJECT_SOURCE_DIR}/cmake/english_texts.cmake
          ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  VERBATIM)
target_sources(quorva_texts PRIVATE ${embedded_languages})
