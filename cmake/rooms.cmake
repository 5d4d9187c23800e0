# A room is one folder below src/. Its sources are a library, and tests/<room>/*_test.cpp are its tests:
# nobody lists files by hand.
#
#   quorva_room(files USES base json os LINKS ICU::uc)
#
# IN names the folder of a room that stands elsewhere.
function(quorva_room name)
  cmake_parse_arguments(ROOM "" "IN" "USES;LINKS" ${ARGN})
  if(NOT ROOM_IN)
    set(ROOM_IN src/${name})
  endif()
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${ROOM_IN}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(NOT sources)
    return()
  endif()

  add_library(quorva_${name} STATIC ${sources})
  target_include_directories(quorva_${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_compile_options(quorva_${name} PRIVATE -Wall -Wextra -Werror=return-type)
  target_link_libraries(quorva_${name} PUBLIC Threads::Threads ${ROOM_LINKS})
  foreach(room ${ROOM_USES})
    if(TARGET quorva_${room})
      target_link_libraries(quorva_${name} PUBLIC quorva_${room})
    endif()
  endforeach()

  file(GLOB tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*_test.cpp)
  if(tests)
    add_executable(${name}_test ${tests})
    target_include_directories(${name}_test PRIVATE ${PROJECT_SOURCE_DIR})
    target_compile_definitions(${name}_test PRIVATE TEST_CASES="${PROJECT_SOURCE_DIR}/tests/cases")
    target_link_libraries(${name}_test PRIVATE quorva_${name} GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${name}_test TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 120)
  endif()
endfunction()
