# The example, and the mods that the tests load. All are built as a mod's author would.

function(add_mod folder)
    get_filename_component(name ${folder} NAME)
    set(package ${PROJECT_BINARY_DIR}/${name}.vxk)
    file(GLOB files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*)
    cmake_parse_arguments(MOD "" TESTS "OPTIONS;DEPENDS" ${ARGN})
    add_custom_command(OUTPUT ${package} DEPENDS ${files} ${MOD_DEPENDS} examples/make_mod examples/zarn.h examples/zarn_ui.h
                       COMMAND examples/make_mod ${folder} ${package} ${MOD_OPTIONS} VERBATIM WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
    add_custom_target(${name}_mod DEPENDS ${package})
    if(NOT MOD_TESTS)
        set(MOD_TESTS mods_tests)
    endif()
    add_dependencies(${MOD_TESTS} ${name}_mod)
endfunction()

add_mod(examples/rainbow OPTIONS -Werror)
add_mod(tests/ui/exports/form OPTIONS -Werror TESTS exports_tests)
add_mod(tests/app/arena OPTIONS -Werror TESTS app_tests)
add_mod(tests/mods/first)
add_mod(tests/mods/second)
add_mod(tests/mods/sounds OPTIONS -Werror)
add_mod(tests/mods/steps OPTIONS -Werror)
add_mod(tests/mods/programs OPTIONS -w -DFREESTANDING -idirafter /usr/include/stb DEPENDS tests/mips/programs.c)

foreach(version 0 1 2)
    add_library(native_${version} MODULE tests/mods/native.c)
    target_compile_definitions(native_${version} PRIVATE API_VERSION=${version})
    add_dependencies(mods_tests native_${version})
endforeach()

target_sources(mods_tests PRIVATE tests/game/played.cpp)
target_link_libraries(mods_tests PRIVATE game cartridge)
add_dependencies(mods_tests demonstration programs.mips_program)
