# The pages of ui/ are built by Vite into build/ui and kept inside the program as they are.
file(GLOB_RECURSE page_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/ui/*)
list(FILTER page_sources EXCLUDE REGEX "_?test\\.ts$")
set(embedded_files ${CMAKE_BINARY_DIR}/embedded_files.cpp)
add_custom_command(
  OUTPUT ${embedded_files}
  COMMAND ${CMAKE_COMMAND} -E env "PATH=${PROJECT_SOURCE_DIR}/.cache/node/bin:$ENV{PATH}" npm run --silent --if-present build
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${PROJECT_SOURCE_DIR}/build/ui -D OUTPUT=${embedded_files}
          -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${page_sources} ${PROJECT_SOURCE_DIR}/vite.config.ts ${PROJECT_SOURCE_DIR}/package-lock.json ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
  COMMENT "Building the pages"
  VERBATIM)
target_sources(quorva_pages PRIVATE ${embedded_files})
