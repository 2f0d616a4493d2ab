if(BUILD_TESTING)
    find_package(GTest REQUIRED)
    add_library(test_main OBJECT ${PROJECT_SOURCE_DIR}/tests/main.cpp)
    target_link_libraries(test_main PRIVATE flags GTest::gmock)
    target_compile_options(test_main PRIVATE -O0)
    target_precompile_headers(test_main PRIVATE <algorithm> <cmath> <filesystem> <random> <thread> <gmock/gmock.h>)
endif()

# A room is a folder of src with the tests of the same name; a part of a room, like renderer/record, can be one of its own.
# Rooms are object libraries, since a linker would drop the game's routines, which only addresses reach. So whoever links a room
# names all that it uses; link_rooms does that.

function(add_room folder)
    cmake_parse_arguments(ROOM "ONE_THREAD" SHARES "USES;LIBRARIES;THREADED_TESTS;COMPILED_ALONE" ${ARGN})
    get_filename_component(name ${folder} NAME)
    set(folders ${PROJECT_SOURCE_DIR}/src/${folder} ${PROJECT_SOURCE_DIR}/${folder})
    list(TRANSFORM folders APPEND /*.cpp)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folders})
    list(FILTER sources EXCLUDE REGEX /programs/)
    join_by_folder(sources 12 ${ROOM_COMPILED_ALONE})
    add_library(${name} OBJECT ${sources})
    target_link_libraries(${name} PUBLIC flags ${ROOM_LIBRARIES})

    set(all ${name})
    foreach(used IN LISTS ROOM_USES)
        get_property(more GLOBAL PROPERTY rooms_of_${used})
        list(APPEND all ${more})
    endforeach()
    list(REMOVE_DUPLICATES all)
    set_property(GLOBAL PROPERTY rooms_of_${name} ${all})

    file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
    if(DRAVIK_SANITIZERS STREQUAL "thread" AND ROOM_ONE_THREAD)
        set(tests "")
    elseif(DRAVIK_SANITIZERS STREQUAL "thread" AND ROOM_THREADED_TESTS)
        list(FILTER tests EXCLUDE REGEX "_test[.]cpp$")
        list(TRANSFORM ROOM_THREADED_TESTS PREPEND ${PROJECT_SOURCE_DIR}/tests/${folder}/)
        list(APPEND tests ${ROOM_THREADED_TESTS})
    endif()
    if(BUILD_TESTING AND tests)
        join_by_folder(tests 6)
        if(os IN_LIST all)
            list(APPEND tests ${PROJECT_SOURCE_DIR}/tests/system.cpp)
        endif()
        add_executable(${name}_tests ${tests})
        target_include_directories(${name}_tests PRIVATE ${PROJECT_SOURCE_DIR})
        target_compile_options(${name}_tests PRIVATE -O0)  # compiling them takes longer than running them
        target_compile_options(${name}_tests PRIVATE -Wno-subobject-linkage)  # a joined file is one file
        target_link_libraries(${name}_tests PRIVATE test_main GTest::gmock)
        target_precompile_headers(${name}_tests REUSE_FROM test_main)
        link_rooms(${name}_tests ${name})
        run_tests(${name} ${name}_tests SHARES ${ROOM_SHARES})
    endif()
endfunction()

# Most of the compiler's work is to read headers, so it gets several files of a folder as one: what these keep to themselves
# must have different names. Other folders can be named whose files it still gets one by one.
function(join_by_folder list files_at_once)
    foreach(source IN LISTS ${list})
        file(RELATIVE_PATH name ${PROJECT_SOURCE_DIR} ${source})
        cmake_path(GET name PARENT_PATH folder)
        if(folder IN_LIST ARGN)
            list(APPEND joined ${source})
            continue()
        endif()
        list(APPEND files_in_${folder} ${name})
        list(LENGTH files_in_${folder} count)
        math(EXPR part "(${count} - 1) / ${files_at_once} + 1")
        list(APPEND parts ${folder}_${part})
        string(REGEX REPLACE "^src/" "" name ${name})
        string(APPEND includes_of_${folder}_${part} "#include \"${name}\"\n")
    endforeach()
    list(REMOVE_DUPLICATES parts)
    foreach(part IN LISTS parts)
        set(file ${PROJECT_BINARY_DIR}/joined/${part}.cpp)
        file(CONFIGURE OUTPUT ${file} CONTENT "${includes_of_${part}}" @ONLY)
        list(APPEND joined ${file})
    endforeach()
    set(${list} ${joined} PARENT_SCOPE)
endfunction()

# A program that takes long runs in several shares side by side: name_1, name_2 and so on.
function(run_tests name program)
    cmake_parse_arguments(RUN "" SHARES ENVIRONMENT ${ARGN})
    set(environment DRAVIK_BUILD=${PROJECT_BINARY_DIR} ${RUN_ENVIRONMENT})
    if(NOT RUN_SHARES)
        add_test(NAME ${name} COMMAND ${program} WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
        set_property(TEST ${name} PROPERTY ENVIRONMENT ${environment})
        return()
    endif()
    foreach(share RANGE 1 ${RUN_SHARES})
        math(EXPR index "${share} - 1")
        run_tests(${name}_${share} ${program}
                  ENVIRONMENT ${RUN_ENVIRONMENT} GTEST_TOTAL_SHARDS=${RUN_SHARES} GTEST_SHARD_INDEX=${index})
        set_tests_properties(${name}_${share} PROPERTIES COST 40)  # in seconds: the longest tests begin first
    endforeach()
endfunction()

function(link_rooms target)
    foreach(room IN LISTS ARGN)
        get_property(rooms GLOBAL PROPERTY rooms_of_${room})
        list(APPEND all ${rooms})
    endforeach()
    list(REMOVE_DUPLICATES all)
    target_link_libraries(${target} PRIVATE ${all})
endfunction()

function(add_program name room)
    add_executable(${name} ${PROJECT_SOURCE_DIR}/src/main.cpp)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR})
    link_rooms(${name} ${room})
endfunction()

# Measures a part of the program, often beside a peer in the same run. bench/run builds and runs them all.
add_custom_target(benchmarks)
function(add_benchmark name)
    if(DRAVIK_SANITIZERS)
        return()
    endif()
    add_executable(${name}_benchmark EXCLUDE_FROM_ALL ${PROJECT_SOURCE_DIR}/bench/${name}.cpp)
    add_dependencies(benchmarks ${name}_benchmark)
    target_include_directories(${name}_benchmark PRIVATE ${PROJECT_SOURCE_DIR})
    link_rooms(${name}_benchmark ${ARGN})
endfunction()

# Compiled for the console's processor, for tests that compare with it under qemu-mips. Its code has fixed addresses, but
# calls as Debian's C library does: the linker warns of a mixture.
function(add_mips_program name)
    compile_for_mips(${name} ${name}.mips -O2 -mips2 -mfp32 -mplt -fno-pic -G0 -mno-check-zero-division -static SOURCES ${ARGN})
endfunction()

# For 64-bit instructions, which only qemu-mips64 runs. Such a program has no C library.
function(add_mips64_program name)
    compile_for_mips(${name} ${name}.mips64 -O1 -mips3 -mabi=64 -mno-abicalls -fno-pic -G0 -nostdlib -static SOURCES ${ARGN})
endfunction()

# Code without a system, as the console has it: an image for game address 0x80C00000, and its symbols.
function(add_mips_code name)
    set(code ${PROJECT_BINARY_DIR}/${name})
    set(script ${PROJECT_SOURCE_DIR}/tests/mips/code.ld)
    compile_for_mips(${name} ${name}.elf ${console_code} -DFREESTANDING -ffreestanding -fno-tree-loop-distribute-patterns
                     -nostdlib -static -Wl,--build-id=none,--no-warn-rwx-segments,-T,${script}
                     DEPENDS ${script} SOURCES ${ARGN})
    add_custom_command(OUTPUT ${code}.bin ${code}.symbols DEPENDS ${code}.elf
                       COMMAND mips-linux-gnu-objcopy -O binary ${code}.elf ${code}.bin
                       COMMAND mips-linux-gnu-nm -nS ${code}.elf > ${code}.symbols)
    add_custom_target(${name}_code ALL DEPENDS ${code}.bin)
endfunction()

# As compilers for the console write code.
set(console_code -O2 -march=vr4300 -mabi=32 -mfp32 -mno-abicalls -fno-pic -G0 -mno-check-zero-division)

function(compile_for_mips name program)
    cmake_parse_arguments(MIPS "" "" "SOURCES;DEPENDS;OPTIONS" ${ARGN})
    list(TRANSFORM MIPS_SOURCES PREPEND ${PROJECT_SOURCE_DIR}/)
    add_custom_command(OUTPUT ${PROJECT_BINARY_DIR}/${program} DEPENDS ${MIPS_SOURCES} ${MIPS_DEPENDS}
                       COMMAND mips-linux-gnu-gcc ${MIPS_UNPARSED_ARGUMENTS} ${MIPS_OPTIONS} -idirafter /usr/include/stb
                               -o ${PROJECT_BINARY_DIR}/${program} ${MIPS_SOURCES})
    add_custom_target(${program}_program ALL DEPENDS ${PROJECT_BINARY_DIR}/${program})
endfunction()
