# A room is one folder below src/. All sources in it and in its subfolders are a library, and every *_test.cpp
# below tests/<room>/ is one of its tests: nobody lists files by hand.
#
#   quorva_room(files USES base json os LINKS ICU::uc)
#
# IN names the folder of a room that stands elsewhere.
function(quorva_room name)
  cmake_parse_arguments(ROOM "" "IN" "USES;LINKS" ${ARGN})
  if(NOT ROOM_IN)
    set(ROOM_IN src/${name})
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${ROOM_IN}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(NOT sources)
    message(FATAL_ERROR "The room ${name} has no sources in ${ROOM_IN}.")
  endif()

  add_library(quorva_${name} STATIC ${sources})
  target_include_directories(quorva_${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_compile_options(quorva_${name} PRIVATE -Wall -Wextra -Werror=return-type)
  target_link_libraries(quorva_${name} PUBLIC Threads::Threads ${ROOM_LINKS})
  foreach(room ${ROOM_USES})
    if(NOT TARGET quorva_${room})
      message(FATAL_ERROR "The room ${name} uses ${room}, which is no room above it in src/CMakeLists.txt.")
    endif()
    target_link_libraries(quorva_${name} PUBLIC quorva_${room})
  endforeach()

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*_test.cpp)
  if(BUILD_TESTING AND tests)
    add_executable(${name}_test ${tests})
    target_include_directories(${name}_test PRIVATE ${PROJECT_SOURCE_DIR})
    target_compile_definitions(${name}_test PRIVATE TEST_CASES="${PROJECT_SOURCE_DIR}/tests/cases")
    target_link_libraries(${name}_test PRIVATE quorva_${name} GTest::gmock GTest::gtest_main)
    add_dependencies(unit_tests ${name}_test)
    string(COMPARE EQUAL ${name} shell has_windows)  # Those run alone: see test_tools.cmake.
    gtest_discover_tests(${name}_test TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
      PROPERTIES TIMEOUT 600 LABELS unit RUN_SERIAL ${has_windows})
  endif()
endfunction()
