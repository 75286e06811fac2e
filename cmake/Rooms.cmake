# How a room of fuentes/, a test program and a benchmark are made.

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_compile_options(-Wall -Wextra -fno-delete-null-pointer-checks)
if(VARNO_WERROR)
  add_compile_options(-Werror)
endif()
if(VARNO_TSAN)
  add_compile_options(-fsanitize=thread -O1)
  add_link_options(-fsanitize=thread)
endif()
if(VARNO_FUZZ)
  add_library(coverage STATIC ${PROJECT_SOURCE_DIR}/tests/fuzz/Coverage.cpp)  # before the options, to be without them
  link_libraries(coverage)
  # Of undefined behaviour only what damaged input can cause; the whole list doubles the time to build.
  add_compile_options(-fsanitize=address,bounds,signed-integer-overflow,integer-divide-by-zero,shift-exponent
    -fno-sanitize-recover=undefined -fsanitize-coverage=trace-pc,trace-cmp -fno-omit-frame-pointer -O1
    -Wno-maybe-uninitialized)
  add_compile_definitions(_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=address,undefined)
endif()
if(VARNO_ASAN)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer -O1)
  add_compile_options(-Wno-maybe-uninitialized)  # the checks' own code sets it off in std::regex
  add_link_options(-fsanitize=address,undefined)
endif()

# ROOMS_ground, ROOMS_paper ... : the rooms of each floor.
file(STRINGS ${CMAKE_CURRENT_LIST_DIR}/floors.txt rows REGEX "^[0-9]")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/floors.txt)
foreach(row IN LISTS rows)
  separate_arguments(row UNIX_COMMAND "${row}")
  list(POP_FRONT row height floor)
  list(APPEND ROOMS_${floor} ${row})
endforeach()
set(ROOMS_model ${ROOMS_data} ${ROOMS_maps} ${ROOMS_work})
set(ROOMS ${ROOMS_ground} ${ROOMS_paper} ${ROOMS_desk} ${ROOMS_kernel} ${ROOMS_model} ${ROOMS_windows})
add_custom_target(floors ALL COMMAND ${CMAKE_CURRENT_LIST_DIR}/check-floors COMMENT "Checking the floors")

# What is precompiled. Named without a path of this checkout, or the compiler cache would mix up checkouts.
set(VARNO_STD_HEADERS
  <algorithm> <array> <atomic> <charconv> <chrono> <cmath> <condition_variable> <cstdint> <cstring> <deque>
  <filesystem> <functional> <map> <memory> <mutex> <numeric> <optional> <ranges> <set> <span> <string>
  <string_view> <unordered_map> <unordered_set> <utility> <vector>)
set(VARNO_KERNEL_HEADERS <elements/TElementoGPS.h> <base/TTemps.h> <geo/positions/TRectCoord.h>)

# room(NAME SOURCES a.cpp ... [DEPENDS room ...] [LIBRARIES lib ...])
#
# One static library. Includes are written from fuentes/ ("base/DString.h").
# Every room above the ground floor gets the ground floor's headers precompiled.
function(room name)
  cmake_parse_arguments(R "" "" "SOURCES;DEPENDS;LIBRARIES" ${ARGN})
  if(NOT R_SOURCES)
    file(WRITE ${PROJECT_BINARY_DIR}/empty.cpp "")
    set(R_SOURCES ${PROJECT_BINARY_DIR}/empty.cpp)
  endif()
  add_library(${name} STATIC ${R_SOURCES})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/fuentes)
  target_link_libraries(${name} PUBLIC ${R_DEPENDS} ${R_LIBRARIES})
  target_precompile_headers(${name} PRIVATE ${VARNO_STD_HEADERS})
  if(NOT name STREQUAL base)
    target_precompile_headers(${name} PRIVATE <base/DString.h> <base/Vectors.h>)
  endif()
endfunction()

# model_room(a.cpp ... [LIBRARIES lib ...]), windows_room(...): a room's share of such a library
function(shared_room library)
  cmake_parse_arguments(R "" "" "LIBRARIES" ${ARGN})
  if(R_UNPARSED_ARGUMENTS)
    target_sources(${library} PRIVATE ${R_UNPARSED_ARGUMENTS})
  endif()
  if(R_LIBRARIES)
    target_link_libraries(${library} PRIVATE ${R_LIBRARIES})
  endif()
endfunction()

function(model_room)
  shared_room(model ${ARGN})
endfunction()

function(windows_room)
  shared_room(windows ${ARGN})
endfunction()

# The library that holds a room. Tests of the programs and plug-ins get the model.
function(room_library name out)
  if(name IN_LIST ROOMS_windows)
    set(${out} windows PARENT_SCOPE)
  elseif(name IN_LIST ROOMS AND NOT name IN_LIST ROOMS_model)
    set(${out} ${name} PARENT_SCOPE)
  else()
    set(${out} model PARENT_SCOPE)
  endif()
endfunction()

# room_tests(ROOM SOURCES a.cpp ... [LIBRARIES lib ...] [DISPLAY] [SHARDS n])
#
# One GoogleTest program a room, tests_ROOM. DISPLAY runs it under a virtual
# display of its own; SHARDS splits a long one into parts that run side by side.
function(room_tests name)
  cmake_parse_arguments(T "DISPLAY" "SHARDS" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT T_SOURCES)
    return()
  endif()
  add_executable(tests_${name} ${PROJECT_SOURCE_DIR}/tests/main.cpp ${T_SOURCES})
  target_precompile_headers(tests_${name} PRIVATE ${VARNO_STD_HEADERS} <gtest/gtest.h> <gmock/gmock.h>)
  target_compile_options(tests_${name} PRIVATE -O0)  # optimising them takes longer than running them
  target_compile_definitions(tests_${name} PRIVATE
    TEST_FIXTURES="${CMAKE_CURRENT_SOURCE_DIR}/fixtures" BUILD_DATA="${PROJECT_BINARY_DIR}/data")
  room_library(${name} library)
  target_link_libraries(tests_${name} PRIVATE test_support ${library} ${T_LIBRARIES} GTest::gtest GTest::gmock)
  add_dependencies(tests_${name} data)
  if(name MATCHES "^(app|view|frames|dialogs|vectormaps)$")
    add_dependencies(tests_${name} worldmap)
  endif()
  if(NOT T_SHARDS)
    set(T_SHARDS 1)
  endif()
  math(EXPR last "${T_SHARDS} - 1")
  foreach(i RANGE ${last})
    set(test ${name})
    if(T_SHARDS GREATER 1)
      set(test ${name}_${i})
    endif()
    add_test(NAME ${test} COMMAND ${PROJECT_SOURCE_DIR}/tests/run-one
      $<IF:$<BOOL:${T_DISPLAY}>,display,plain> $<TARGET_FILE:tests_${name}>)
    set_tests_properties(${test} PROPERTIES TIMEOUT 900
      ENVIRONMENT "GTEST_TOTAL_SHARDS=${T_SHARDS};GTEST_SHARD_INDEX=${i}")
  endforeach()
endfunction()

# room_bench(ROOM SOURCES a.cpp ... [LIBRARIES lib ...]): bench_ROOM, run by ./bench
function(room_bench name)
  cmake_parse_arguments(B "" "" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT B_SOURCES)
    return()
  endif()
  add_executable(bench_${name} ${B_SOURCES})
  target_include_directories(bench_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_definitions(bench_${name} PRIVATE BUILD_DATA="${PROJECT_BINARY_DIR}/data")
  room_library(${name} library)
  target_link_libraries(bench_${name} PRIVATE ${library} ${B_LIBRARIES} benchmark::benchmark_main)
  add_dependencies(bench_${name} data)
endfunction()
