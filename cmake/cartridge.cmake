# The demonstration cartridge lies beside the program.
target_include_directories(cartridge PUBLIC ${PROJECT_SOURCE_DIR})
target_compile_definitions(cartridge PRIVATE CARTRIDGE_TYPEFACE="${font_InterVariable}")
file(GLOB programs ${PROJECT_SOURCE_DIR}/cartridge/programs/*.cpp)
add_executable(build_cartridge ${programs})
link_rooms(build_cartridge cartridge record textures)

set(demonstration ${PROJECT_BINARY_DIR}/demonstration.z64)
set(pictures ${PROJECT_BINARY_DIR}/demonstration_pictures)
add_custom_command(OUTPUT ${demonstration} DEPENDS build_cartridge COMMAND ${CMAKE_COMMAND} -E rm -rf ${pictures}
                   COMMAND build_cartridge ${demonstration} ${pictures} VERBATIM)
add_custom_target(demonstration DEPENDS ${demonstration})
add_dependencies(app demonstration)
