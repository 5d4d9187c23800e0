# The pages of ui/ are built by Vite into build/ui and kept inside the program as they are.
file(GLOB_RECURSE page_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/ui/* ${PROJECT_SOURCE_DIR}/docs/*.md
  ${PROJECT_SOURCE_DIR}/service/pages/texts.json)
list(FILTER page_sources EXCLUDE REGEX "_?test\\.ts$")
set(embedded_files ${CMAKE_BINARY_DIR}/embedded_files.cpp)
set(QUORVA_SUPPORT_ADDRESS "" CACHE STRING "Mail address for people who need help; empty: the pages name none")
set(QUORVA_PRIVACY_ADDRESS "" CACHE STRING "Mail address for questions about personal data; empty: the pages name none")
add_custom_command(
  OUTPUT ${embedded_files}
  COMMAND ${CMAKE_COMMAND} -E env "PATH=${PROJECT_SOURCE_DIR}/.cache/node/bin:$ENV{PATH}"
          VITE_SUPPORT_ADDRESS=${QUORVA_SUPPORT_ADDRESS} VITE_PRIVACY_ADDRESS=${QUORVA_PRIVACY_ADDRESS}
          npm run --silent --if-present build
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${PROJECT_SOURCE_DIR}/build/ui -D OUTPUT=${embedded_files}
          -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${page_sources} ${PROJECT_SOURCE_DIR}/vite.config.ts ${PROJECT_SOURCE_DIR}/package-lock.json ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
  COMMENT "Building the pages"
  VERBATIM)
target_sources(quorva_pages PRIVATE ${embedded_files})

# A wrong name, of a command or of a text, fails the build. Only the build of everything: the program alone can
# still be built, to print the types of new commands.
file(GLOB_RECURSE page_tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/ui/* ${PROJECT_SOURCE_DIR}/tests/program/*)
add_custom_command(
  OUTPUT ${CMAKE_BINARY_DIR}/pages_checked.stamp
  COMMAND ${CMAKE_COMMAND} -E env "PATH=${PROJECT_SOURCE_DIR}/.cache/node/bin:$ENV{PATH}" npm run --silent check
  COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/pages_checked.stamp
  DEPENDS ${page_sources} ${page_tests} ${PROJECT_SOURCE_DIR}/package-lock.json
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
  COMMENT "Checking the pages"
  VERBATIM)
add_custom_target(pages_checked ALL DEPENDS ${CMAKE_BINARY_DIR}/pages_checked.stamp)
