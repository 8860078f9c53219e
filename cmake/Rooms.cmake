# Each folder of src/ is one static library. It may use those before it in this list, never one
# behind it, so a calculation that wants a window does not build.

set(KOVA_CALCULATIONS platform numerics nucdata beamline evaporation reactions transport montecarlo experiment)
set(KOVA_WINDOWS ui windows plots dialogs/materials dialogs/optics dialogs/models analysis calculators utilities app)
set(KOVA_ROOMS ${KOVA_CALCULATIONS} ${KOVA_WINDOWS})

# Warnings and include paths that all share.
add_library(kova_common INTERFACE)
target_compile_options(kova_common INTERFACE -Wall -Wextra -Wno-missing-field-initializers)
target_include_directories(kova_common INTERFACE ${PROJECT_SOURCE_DIR}/src)

# kova_library(<folder> <sources...>): the library of a folder, linked to those before it.
function(kova_library room)
  string(REPLACE "/" "_" name ${room})
  add_library(kova_${name} STATIC ${ARGN})
  target_link_libraries(kova_${name} PUBLIC kova_common)
  set(before "")
  foreach(other IN LISTS KOVA_ROOMS)
    if(other STREQUAL room)
      break()
    endif()
    string(REPLACE "/" "_" other ${other})
    if(TARGET kova_${other})
      list(PREPEND before kova_${other})
    endif()
  endforeach()
  target_link_libraries(kova_${name} PUBLIC ${before})
  if(room IN_LIST KOVA_WINDOWS)
    kova_use_qt(kova_${name})
  endif()
endfunction()

# Qt's headers are compiled once, for the library ui; everybody else with windows reuses them.
function(kova_use_qt target)
  target_link_libraries(${target} PUBLIC Qt6::Widgets Qt6::PrintSupport)
  target_compile_definitions(${target} PUBLIC QT_NO_KEYWORDS)    # "slots" is a word of ours
  if(target STREQUAL kova_ui)
    target_precompile_headers(${target} PRIVATE <QtWidgets>)
  elseif(TARGET kova_ui)
    target_precompile_headers(${target} REUSE_FROM kova_ui)
  endif()
endfunction()

# kova_test(<folder> <sources...>): the tests of a folder as one program, one ctest entry a case.
function(kova_test room)
  string(REPLACE "/" "_" name ${room})
  add_executable(${name}_test ${ARGN} ${PROJECT_SOURCE_DIR}/tests/programfiles.cpp)
  target_include_directories(${name}_test PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_definitions(${name}_test PRIVATE
    KOVA_PROGRAM_DIR="${KOVA_PROGRAM_DIR}" KOVA_TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}")
  target_link_libraries(${name}_test PRIVATE kova_${name} GTest::gtest GTest::gmock)
  if(room IN_LIST KOVA_WINDOWS)
    kova_use_qt(${name}_test)
    target_sources(${name}_test PRIVATE ${PROJECT_SOURCE_DIR}/tests/windowmain.cpp)
  else()
    target_link_libraries(${name}_test PRIVATE GTest::gtest_main)
  endif()
  if(TARGET kova_package)
    add_dependencies(${name}_test kova_package)
  endif()
  gtest_discover_tests(${name}_test TEST_PREFIX "${room}/" DISCOVERY_MODE PRE_TEST
    PROPERTIES ENVIRONMENT "QT_QPA_PLATFORM=offscreen" TIMEOUT 120)
endfunction()

# kova_bench(<folder> <sources...>): timings of the hot loops of a folder.
function(kova_bench room)
  string(REPLACE "/" "_" name ${room})
  if(benchmark_FOUND)
    add_executable(${name}_bench ${ARGN} ${PROJECT_SOURCE_DIR}/tests/programfiles.cpp)
    target_include_directories(${name}_bench PRIVATE ${PROJECT_SOURCE_DIR}/tests)
    target_compile_definitions(${name}_bench PRIVATE KOVA_PROGRAM_DIR="${KOVA_PROGRAM_DIR}")
    target_link_libraries(${name}_bench PRIVATE kova_${name} benchmark::benchmark_main)
  endif()
endfunction()
