# How everything is compiled.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")

find_program(CCACHE ccache)
if(CCACHE)
    # Otherwise it keeps nothing that was compiled with a precompiled header, and reads that header again and again.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_DEPEND=1 CCACHE_INODECACHE=1 ${CCACHE})
    add_compile_options(-fpch-preprocess)
endif()

# It comes with the tests' packages, and links their many programs in a third of the time.
find_program(LLD ld.lld)
if(LLD)
    add_link_options(-fuse-ld=lld)
endif()

add_library(flags INTERFACE)
target_include_directories(flags INTERFACE ${PROJECT_SOURCE_DIR}/src)
target_compile_options(flags INTERFACE -pthread)
target_link_options(flags INTERFACE -pthread)
target_compile_options(flags INTERFACE -Wall -Wextra -Wpedantic -Wconversion)
if(BUILD_TESTING)
    target_compile_options(flags INTERFACE -Werror)  # a compiler that finds more than ours keeps nobody from playing
endif()
target_compile_options(flags INTERFACE -Wno-array-bounds)  # GCC 12 finds them in a precompiled <string>, where there are none
# So GCC 13 does with references to something else than an argument, and GCC 16 with copies of small numbers.
target_compile_options(flags INTERFACE -Wno-dangling-reference -Wno-range-loop-construct)

# The game's memory is read as whatever lies there, and its arithmetic gives the console's bits: ghosts drive by them.
target_compile_options(flags INTERFACE -fno-strict-aliasing -fwrapv -ffp-contract=off -frounding-math)

# Since version 15 GCC leaves most of a union as it was in "SDL_Event event{.type = type}".
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 15)
    target_compile_options(flags INTERFACE -fzero-init-padding-bits=unions)
endif()

set(DRAVIK_SANITIZERS "" CACHE STRING "Sanitizers to build with, like address,undefined")
if(DRAVIK_SANITIZERS)
    string(APPEND CMAKE_CXX_FLAGS " -O1 -g1 -fsanitize=${DRAVIK_SANITIZERS} -fno-sanitize-recover=all")
endif()
