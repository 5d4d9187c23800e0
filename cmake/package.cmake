# `cmake --install` lays out a tree that works wherever it is put, because the programs find each other beside
# themselves. script/package makes a Debian package: that tree in /usr/lib/quorva, and links to it.
install(TARGETS quorva quorva-host quorva-service quorva-pdf RUNTIME DESTINATION bin)
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/ocr-assets DESTINATION bin OPTIONAL)
set(entry share/applications/com.quorva.direct.desktop)
set(icon share/icons/hicolor/scalable/apps/com.quorva.direct.svg)
install(FILES ${CMAKE_BINARY_DIR}/com.quorva.direct.desktop DESTINATION share/applications)
install(FILES ui/public/icon.svg DESTINATION share/icons/hicolor/scalable/apps RENAME com.quorva.direct.svg)
install(FILES LICENSE DESTINATION share/doc/quorva RENAME copyright)

# Menus show the comment of the entry in the person's language, where it has been translated.
file(GLOB translations CONFIGURE_DEPENDS ui/text/languages/*.json)
foreach(file ${translations})
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
  file(READ ${file} texts)
  string(JSON comment ERROR_VARIABLE missing GET "${texts}" core.program.comment)
  if(NOT missing)
    get_filename_component(language ${file} NAME_WE)
    string(REPLACE - _ language ${language})
    string(APPEND comments "\nComment[${language}]=${comment}")
  endif()
endforeach()
configure_file(cmake/com.quorva.direct.desktop com.quorva.direct.desktop @ONLY)

# Only in the package: where shells and desktops look.
foreach(file bin/quorva ${entry} ${icon} share/doc/quorva/copyright)
  get_filename_component(folder /usr/${file} DIRECTORY)
  file(RELATIVE_PATH target ${folder} /usr/lib/quorva/${file})
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/package_links${folder})
  file(CREATE_LINK ${target} ${CMAKE_BINARY_DIR}/package_links/usr/${file} SYMBOLIC)
endforeach()
install(DIRECTORY ${CMAKE_BINARY_DIR}/package_links/usr DESTINATION / COMPONENT links EXCLUDE_FROM_ALL)

# What script/bootstrap installs for running. Libraries are found by dpkg-shlibdeps.
execute_process(COMMAND ${PROJECT_SOURCE_DIR}/script/bootstrap list OUTPUT_VARIABLE needed
  OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
string(REPLACE " " ", " CPACK_DEBIAN_PACKAGE_DEPENDS "${needed}")
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS fonts-noto-cjk)  # The pages speak Chinese and Korean, too.

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME quorva)
set(CPACK_PACKAGE_CONTACT "The makers of Quorva")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "puts your files in order")
set(CPACK_DEBIAN_PACKAGE_DESCRIPTION "Sorts folders by a plan that you review first. Whatever it does can be undone.")
set(CPACK_DEBIAN_PACKAGE_SECTION utils)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_PACKAGING_INSTALL_PREFIX /usr/lib/quorva)
set(CPACK_PACKAGE_DIRECTORY ${CMAKE_BINARY_DIR})
set(CPACK_INSTALL_CMAKE_PROJECTS "${CMAKE_BINARY_DIR};Quorva;Unspecified;/;${CMAKE_BINARY_DIR};Quorva;links;/")
set(CPACK_STRIP_FILES ON)
include(CPack)
