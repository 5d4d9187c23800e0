# What tests need beside the unit tests of the rooms.

# All headers in one source: where two of them give one name to two things, the compiler refuses it.
# In sources of their own nobody would notice, and the linker would keep one of the two for both.
file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/*.h ${PROJECT_SOURCE_DIR}/service/*.h)
list(TRANSFORM headers REPLACE "(.+)" "#include \"\\1\"\n")
string(CONCAT headers ${headers})
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/all_headers.cpp CONTENT "${headers}")
add_library(all_headers OBJECT ${CMAKE_BINARY_DIR}/all_headers.cpp)
target_link_libraries(all_headers PRIVATE quorva_shell quorva_host quorva_service)

# Loaded into quorva-host by tests/faults.
add_library(failing_disk MODULE ${PROJECT_SOURCE_DIR}/tests/faults/failing_disk.cpp)
target_include_directories(failing_disk PRIVATE ${PROJECT_SOURCE_DIR})
set_target_properties(failing_disk PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# What the program prints for the pages.
function(quorva_printed option file)
  add_test(NAME host.${option}
    COMMAND sh -c "$<TARGET_FILE:quorva-host> --${option} | diff -u ${file} - || {
      echo 'The pages have an old copy. Run: build/bin/quorva-host --${option} > ${file}'; exit 1; }"
    WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
endfunction()
quorva_printed(types ui/generated/commands.ts)

# The windows are tried on a screen that nobody sees.
set(UNSEEN_SCREEN ${PROJECT_SOURCE_DIR}/tests/shell/on_unseen_screen)
target_compile_definitions(shell_test PRIVATE UNSEEN_SCREEN="${UNSEEN_SCREEN}")
pkg_check_modules(SCREEN REQUIRED IMPORTED_TARGET atspi-2 gtk+-3.0 x11)
foreach(tool press drop see ask_for_file)
  add_executable(${tool} ${PROJECT_SOURCE_DIR}/tests/shell/${tool}.cpp)
  target_include_directories(${tool} PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(${tool} PRIVATE PkgConfig::SCREEN)
endforeach()
add_test(NAME shell.start_and_press
  COMMAND ${UNSEEN_SCREEN} ${PROJECT_SOURCE_DIR}/tests/shell/start_and_press
          ${CMAKE_RUNTIME_OUTPUT_DIRECTORY} ${CMAKE_BINARY_DIR}/window.png)
set_tests_properties(shell.start_and_press PROPERTIES TIMEOUT 600)
add_test(NAME shell.shared_service
  COMMAND ${UNSEEN_SCREEN} ${PROJECT_SOURCE_DIR}/tests/shell/shared_service
          ${CMAKE_RUNTIME_OUTPUT_DIRECTORY} ${CMAKE_BINARY_DIR}/shared_service.png)
set_tests_properties(shell.shared_service PROPERTIES TIMEOUT 600)
add_test(NAME shell.quick_search_and_info
  COMMAND ${UNSEEN_SCREEN} ${PROJECT_SOURCE_DIR}/tests/shell/quick_search_and_info
          ${CMAKE_RUNTIME_OUTPUT_DIRECTORY} ${CMAKE_BINARY_DIR})
set_tests_properties(shell.quick_search_and_info PROPERTIES TIMEOUT 600)
add_test(NAME shell.speaks_like_the_person
  COMMAND ${UNSEEN_SCREEN} ${PROJECT_SOURCE_DIR}/tests/shell/speaks_like_the_person ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
set_tests_properties(shell.speaks_like_the_person PROPERTIES TIMEOUT 600)

# Those with real windows run alone: each keeps a web view, a window manager and often the service busy.
set_tests_properties(shell.start_and_press shell.quick_search_and_info shell.shared_service shell.speaks_like_the_person
  PROPERTIES RUN_SERIAL ON)
