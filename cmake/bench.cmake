# bench/<room>_bench.cpp is the benchmark of a room and may use what the room uses. Only the target `bench` builds it.
find_package(benchmark QUIET)  # script/bench installs it.
if(NOT benchmark_FOUND)
  return()
endif()
add_custom_target(bench)
file(GLOB benches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/*_bench.cpp)
foreach(source ${benches})
  get_filename_component(name ${source} NAME_WE)
  string(REGEX REPLACE "_bench$" "" room ${name})
  add_executable(${name} EXCLUDE_FROM_ALL ${source})
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE quorva_${room} benchmark::benchmark_main)
  add_dependencies(bench ${name})
endforeach()
add_dependencies(host_bench quorva-host)
target_compile_definitions(shell_bench PRIVATE UNSEEN_SCREEN="${PROJECT_SOURCE_DIR}/tests/shell/on_unseen_screen"
                                               SORT_AND_UNDO="${PROJECT_SOURCE_DIR}/bench/sort_and_undo.js")
add_dependencies(shell_bench quorva-service)
