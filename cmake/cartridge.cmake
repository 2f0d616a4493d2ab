# The program expects the player's cartridge, or the demonstration cartridge, which lies beside it.
set(DRAVIK_CARTRIDGE "" CACHE FILEPATH "The player's cartridge image, or an archive that holds it")

target_include_directories(cartridge PUBLIC ${PROJECT_SOURCE_DIR})
add_executable(build_cartridge ${PROJECT_SOURCE_DIR}/cartridge/programs/build.cpp)
link_rooms(build_cartridge cartridge)

set(demonstration ${PROJECT_BINARY_DIR}/demonstration.z64)
add_custom_command(OUTPUT ${demonstration} DEPENDS build_cartridge COMMAND build_cartridge ${demonstration})

add_executable(describe_cartridge ${PROJECT_SOURCE_DIR}/cartridge/programs/describe.cpp)
link_rooms(describe_cartridge runtime)

set(expected ${demonstration})
if(DRAVIK_CARTRIDGE)
    set(expected ${DRAVIK_CARTRIDGE})
    set(copy ${PROJECT_BINARY_DIR}/cartridge.z64)
endif()
set(description ${PROJECT_BINARY_DIR}/generated/expected_cartridge.h)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/generated)
add_custom_command(OUTPUT ${description} DEPENDS describe_cartridge ${expected} ${demonstration}
                   COMMAND describe_cartridge ${expected} ${description} ${copy})
target_sources(app PRIVATE ${description})
target_include_directories(app PRIVATE ${PROJECT_BINARY_DIR}/generated)
