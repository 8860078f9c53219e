# Each folder of src/ is one static library. It may use those before it in this list, never one
# behind it, so a calculation that wants a window does not build.

set(KOVA_CALCULATIONS platform numerics nucdata plotdata spectra beamline evaporation reactions transport montecarlo
  experiment studies)
set(KOVA_WINDOWS ui windows plots dialogs/materials dialogs/optics dialogs/models analysis calculators utilities app)
set(KOVA_ROOMS ${KOVA_CALCULATIONS} ${KOVA_WINDOWS})

# Each file with windows costs seconds for Qt's templates alone, so several are compiled as one: few enough that a
# change to one is still quick. Names that are local to a file must therefore differ within such a library.
option(KOVA_UNITY "Compile several files of a library of windows as one" ON)
set(CMAKE_UNITY_BUILD_BATCH_SIZE 6 CACHE STRING "How many files are compiled as one")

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
    set_target_properties(kova_${name} PROPERTIES UNITY_BUILD ${KOVA_UNITY})
  endif()
endfunction()

# Qt's headers are compiled once, for the library ui; everybody else with windows reuses them.
function(kova_use_qt target)
  target_link_libraries(${target} PUBLIC Qt6::Widgets Qt6::PrintSupport)
  target_compile_definitions(${target} PUBLIC QT_NO_KEYWORDS)    # "slots" is a word of ours
  # Windows hold no hot loops, and more would only slow the build. All who share the compiled headers need one level.
  target_compile_options(${target} PRIVATE $<$<NOT:$<CONFIG:Debug>>:-O1>)
  if(target STREQUAL kova_ui)
    target_precompile_headers(${target} PRIVATE <QtWidgets>)
  elseif(TARGET kova_ui)
    target_precompile_headers(${target} REUSE_FROM kova_ui)
  endif()
endfunction()

# What all test programs of calculations, or of windows, share: their start, and the compiled headers of the framework.
function(kova_test_ground name level)
  add_library(${name} OBJECT ${ARGN})
  target_link_libraries(${name} PUBLIC kova_programfiles GTest::gtest GTest::gmock)
  target_compile_options(${name} PUBLIC $<$<NOT:$<CONFIG:Debug>>:-O${level}>)
  target_precompile_headers(${name} PRIVATE <gmock/gmock.h> <gtest/gtest.h> <filesystem> <fstream> <random>)
endfunction()

# kova_test(<folder> <sources...>): the tests of a folder as one program, one ctest entry a case.
function(kova_test room)
  string(REPLACE "/" "_" name ${room})
  add_executable(${name}_test ${ARGN})
  if(room IN_LIST KOVA_WINDOWS)
    set(ground kova_window_tests)
  else()
    set(ground kova_calculation_tests)
  endif()
  target_link_libraries(${name}_test PRIVATE ${ground} kova_programfiles kova_${name})
  target_precompile_headers(${name}_test REUSE_FROM ${ground})
  # The tables of the package are made by tools that need the later rooms; the tests of numerics read none.
  if(TARGET kova_package AND NOT room STREQUAL numerics)
    add_dependencies(${name}_test kova_package)
  endif()
  gtest_discover_tests(${name}_test TEST_PREFIX "${room}/" DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
    PROPERTIES ENVIRONMENT "QT_QPA_PLATFORM=offscreen" TIMEOUT 300 ${KOVA_TEST_PROPERTIES})
endfunction()

# kova_bench(<folder> <sources...>): timings of the hot loops of a folder.
function(kova_bench room)
  string(REPLACE "/" "_" name ${room})
  if(benchmark_FOUND)
    add_executable(${name}_bench ${ARGN})
    add_dependencies(${name}_bench kova_package)
    target_link_libraries(${name}_bench PRIVATE kova_programfiles kova_${name} benchmark::benchmark_main)
  endif()
endfunction()
