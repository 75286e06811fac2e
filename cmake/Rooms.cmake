# How a room of fuentes/, a test program and a benchmark are made.

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_compile_options(-Wall -Wextra -Werror -fno-delete-null-pointer-checks)
if(VARNO_ASAN)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer -O1)
  add_compile_options(-Wno-maybe-uninitialized)  # the checks' own code sets it off in std::regex
  add_link_options(-fsanitize=address,undefined)
endif()

set(VARNO_STD_HEADERS
  <algorithm> <atomic> <cmath> <cstdint> <cstring> <functional> <map> <memory>
  <mutex> <optional> <string> <string_view> <unordered_map> <utility> <vector>)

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
    # Without a path of this checkout, or the compiler cache would mix up checkouts.
    target_precompile_headers(${name} PRIVATE <base/DString.h> <base/Vectores.h>)
  endif()
endfunction()

# upper_room(a.cpp ...): adds a room's sources to the library of the upper floors
function(upper_room)
  if(ARGN)
    list(TRANSFORM ARGN PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    target_sources(upper PRIVATE ${ARGN})
  endif()
endfunction()

function(room_library name out)
  if(TARGET ${name})
    set(${out} ${name} PARENT_SCOPE)
  else()
    set(${out} upper PARENT_SCOPE)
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
  target_include_directories(tests_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_definitions(tests_${name} PRIVATE
    TEST_FIXTURES="${CMAKE_CURRENT_SOURCE_DIR}/fixtures" BUILD_DATA="${PROJECT_BINARY_DIR}/data")
  room_library(${name} library)
  target_link_libraries(tests_${name} PRIVATE ${library} ${T_LIBRARIES} GTest::gtest GTest::gmock)
  add_dependencies(tests_${name} data)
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
    set_tests_properties(${test} PROPERTIES TIMEOUT 600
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
  target_compile_definitions(bench_${name} PRIVATE BUILD_DATA="${PROJECT_BINARY_DIR}/data")
  room_library(${name} library)
  target_link_libraries(bench_${name} PRIVATE ${library} ${B_LIBRARIES} benchmark::benchmark_main)
  add_dependencies(bench_${name} data)
endfunction()
