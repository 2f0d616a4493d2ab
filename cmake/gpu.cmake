# Programs that draw.

# Compiles the shaders of a folder for a target, which then finds them in "FOLDER/compiled.h": box.comp becomes shaders::box.
# Those that match ONE_SOURCE are compiled twice, so that boxOneSource is the form for GPUs whose blending knows one result.

find_program(GLSLC glslc REQUIRED)

function(add_shaders target folder)
    cmake_parse_arguments(PARSE_ARGV 2 needs "" ONE_SOURCE "")
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.vert ${PROJECT_SOURCE_DIR}/${folder}/*.frag
         ${PROJECT_SOURCE_DIR}/${folder}/*.comp)
    set(compiled ${PROJECT_BINARY_DIR}/${folder})
    set(header "#pragma once\n\n#include <cstdint>\n\nnamespace shaders {\n")
    foreach(source IN LISTS sources)
        get_filename_component(shader ${source} NAME_WE)
        set(forms ${shader})
        if(needs_ONE_SOURCE AND shader MATCHES "${needs_ONE_SOURCE}")
            list(APPEND forms ${shader}OneSource)
        endif()
        foreach(name IN LISTS forms)
            string(REGEX MATCH "OneSource$" form ${name})
            # For Vulkan 1.1 the compiler keeps to instructions that specialised shaders can be made from.
            add_custom_command(OUTPUT ${compiled}/${name}.inc
                               COMMAND ${GLSLC} --target-env=vulkan1.1 -O -mfmt=c -MD -MF ${compiled}/${name}.d
                                       $<$<BOOL:${form}>:-DONE_SOURCE> -o ${compiled}/${name}.inc ${source}
                               DEPENDS ${source} DEPFILE ${compiled}/${name}.d VERBATIM COMMAND_EXPAND_LISTS)
            target_sources(${target} PRIVATE ${compiled}/${name}.inc)
            string(APPEND header "inline constexpr std::uint32_t ${name}[] =\n#include \"${name}.inc\"\n;\n")
        endforeach()
    endforeach()
    file(CONFIGURE OUTPUT ${compiled}/compiled.h CONTENT "${header}}\n" @ONLY)
    string(REGEX REPLACE "^src/.*" "/src" root ${folder})
    string(REGEX REPLACE "^tests/.*" "" root ${root})
    target_include_directories(${target} PRIVATE ${PROJECT_BINARY_DIR}${root})
endfunction()

# Debian's SPIR-V headers can't tell the name of an opcode, so a table {number, "name"} is made of their enumeration.
function(add_opcode_names target)
    find_file(SPIRV_HEADER spirv/unified1/spirv.hpp REQUIRED)
    file(STRINGS ${SPIRV_HEADER} opcodes REGEX "^ +Op[A-Z][A-Za-z0-9]* = [0-9]+,$")
    list(TRANSFORM opcodes REPLACE " +(.+) = (.+)," "{\\2, \"\\1\"},")
    list(JOIN opcodes "\n" table)
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/src/renderer/spirv/opcode_names.inc CONTENT "${table}\n" @ONLY)
    target_include_directories(${target} PRIVATE ${PROJECT_BINARY_DIR}/src)
endfunction()

# Tests that use the GPU fail when Vulkan's validation layer, which also looks for missing barriers, has anything to say.
# Newer layers want that asked for by another name, and take a second source that blending doesn't need for the colour.
# The sanitizers look at the program alone: drivers leak, and lock in ways that they don't see.
function(validate_gpu_use)
    set_tests_properties(${ARGN} PROPERTIES FAIL_REGULAR_EXPRESSION "Validation (Error|Warning)")
    set_property(TEST ${ARGN} APPEND PROPERTY ENVIRONMENT
                 VK_INSTANCE_LAYERS=VK_LAYER_KHRONOS_validation
                 VK_LAYER_ENABLES=VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT
                 VK_LAYER_MESSAGE_ID_FILTER=VALIDATION-SETTINGS,Undefined-Value-OutputNotWritten-DynamicRendering
                 ASAN_OPTIONS=detect_leaks=0
                 TSAN_OPTIONS=ignore_noninstrumented_modules=1)
endfunction()
