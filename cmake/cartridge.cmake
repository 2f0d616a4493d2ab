# The demonstration cartridge lies beside the program.
target_include_directories(cartridge PUBLIC ${PROJECT_SOURCE_DIR})
find_file(typeface Inter.var.ttf PATHS /usr/share/fonts /usr/local/share/fonts PATH_SUFFIXES truetype/inter-vf)
if(NOT typeface)
    message(FATAL_ERROR "The demonstration cartridge is lettered with Inter.var.ttf: install fonts-inter-variable")
endif()
target_compile_definitions(cartridge PRIVATE CARTRIDGE_TYPEFACE="${typeface}")
add_executable(build_cartridge ${PROJECT_SOURCE_DIR}/cartridge/programs/build.cpp)
link_rooms(build_cartridge cartridge)

set(demonstration ${PROJECT_BINARY_DIR}/demonstration.z64)
add_custom_command(OUTPUT ${demonstration} DEPENDS build_cartridge COMMAND build_cartridge ${demonstration} VERBATIM)
add_custom_target(demonstration DEPENDS ${demonstration})
add_dependencies(app demonstration)
