# The pages of the service are kept inside it, beside the styles that they share with the program's pages.
file(GLOB service_page_files CONFIGURE_DEPENDS
  ${PROJECT_SOURCE_DIR}/service/pages/* ${PROJECT_SOURCE_DIR}/ui/styles/*.css ${PROJECT_SOURCE_DIR}/ui/public/icon.svg)
set(service_page_folder ${CMAKE_BINARY_DIR}/service_pages)
add_custom_command(
  OUTPUT ${service_page_folder}.cpp
  COMMAND ${CMAKE_COMMAND} -E rm -rf ${service_page_folder}
  COMMAND ${CMAKE_COMMAND} -E make_directory ${service_page_folder}
  COMMAND ${CMAKE_COMMAND} -E copy ${service_page_files} ${service_page_folder}
  COMMAND ${CMAKE_COMMAND} -D FOLDER=${service_page_folder} -D OUTPUT=${service_page_folder}.cpp
          -P ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  DEPENDS ${service_page_files} ${PROJECT_SOURCE_DIR}/cmake/embed_files.cmake
  VERBATIM)
target_sources(quorva_service PRIVATE ${service_page_folder}.cpp)
