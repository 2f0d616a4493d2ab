# The interface's files lie in "assets" beside the program: those of the repository, and two fonts of the system.
add_custom_target(assets)

function(add_asset source name)
    set(copy ${PROJECT_BINARY_DIR}/assets/${name})
    add_custom_command(OUTPUT ${copy} DEPENDS ${source} COMMAND ${CMAKE_COMMAND} -E copy ${source} ${copy} VERBATIM)
    target_sources(assets PRIVATE ${copy})
endfunction()

function(add_font files name package)
    unset(font_${name} CACHE)  # a newer Debian may name it otherwise than the one that built here before
    find_file(font_${name} NAMES ${files} PATHS /usr/share/fonts /usr/local/share/fonts
              PATH_SUFFIXES truetype/inter-vf truetype/ancient-scripts)
    if(NOT font_${name})
        message(FATAL_ERROR "The interface is lettered with ${name}: install ${package}")
    endif()
    add_asset(${font_${name}} ${name}.ttf)
    if(EXISTS /usr/share/doc/${package}/copyright)
        add_asset(/usr/share/doc/${package}/copyright ${name}.copyright)
    endif()
endfunction()

add_font("Inter.var.ttf;InterVariable.ttf" InterVariable fonts-inter-variable)
add_font(Symbola_hint.ttf Symbola fonts-symbola)

file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/assets ${PROJECT_SOURCE_DIR}/assets/*)
foreach(file IN LISTS files)
    add_asset(${PROJECT_SOURCE_DIR}/assets/${file} ${file})
endforeach()
add_dependencies(layout assets)
