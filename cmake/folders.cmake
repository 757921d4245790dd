# How folders become targets. Sources are found, not listed, so files added side by side never meet.

function(find_sources result)
    list(TRANSFORM ARGN APPEND "/*.cpp" OUTPUT_VARIABLE patterns)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# What every folder of the program is compiled with. It has to be the same for all of them,
# or they could not share the precompiled header.
add_library(program_options INTERFACE)
target_link_libraries(program_options INTERFACE
    Qt5::Concurrent Qt5::Network Qt5::Svg Qt5::Widgets PkgConfig::programLibraries)

add_library(program_pch OBJECT ${PROJECT_SOURCE_DIR}/src/core/pch.cpp)
target_link_libraries(program_pch PRIVATE program_options)
target_precompile_headers(program_pch PRIVATE <core/pch.h>)

# Given this checksum, ccache doesn't read the 120 MB of the compiled header for every file. It is that of the headers'
# texts: the compiled one is never the same twice, so another checkout's build would find none of the objects.
set(headerTexts CMakeFiles/program_pch.dir/texts)
set(checksum CMakeFiles/program_pch.dir/cmake_pch.hxx.gch.sum)
add_custom_command(OUTPUT ${checksum}
    COMMAND ${CMAKE_CXX_COMPILER} -w -std=gnu++17 -fPIC
        "-I$<JOIN:$<TARGET_PROPERTY:program_pch,INCLUDE_DIRECTORIES>,;-I>"
        "-D$<JOIN:$<TARGET_PROPERTY:program_pch,COMPILE_DEFINITIONS>,;-D>"
        -E -P -dD -x c++ ${PROJECT_SOURCE_DIR}/src/core/pch.h -o ${headerTexts}
    COMMAND ${CMAKE_COMMAND} -E md5sum ${headerTexts} > ${checksum}
    COMMAND_EXPAND_LISTS
    DEPENDS program_pch $<TARGET_OBJECTS:program_pch>)
add_custom_target(program_pch_checksum DEPENDS ${checksum})

function(use_moc target)
    set_target_properties(${target} PROPERTIES AUTOMOC ON AUTOGEN_PARALLEL 2)
    # Otherwise moc and uic would overlook the files that were added since they last ran.
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
endfunction()

function(add_qt_objects name)
    add_library(${name} OBJECT ${ARGN})
    use_moc(${name})
    set_target_properties(${name} PROPERTIES AUTOUIC ON)
    add_dependencies(${name} program_pch_checksum)
    target_link_libraries(${name} PRIVATE program_options)
    target_precompile_headers(${name} REUSE_FROM program_pch)
endfunction()

# Each floor is an object library. Linking `program` brings
# all of them, without main().
function(add_program_folders)
    add_library(program INTERFACE)
    add_dependencies(program facetag mapview platform_media printer systemplayer)
    target_link_libraries(program INTERFACE
        program_options library platform_desktop platform_xmp resources $<TARGET_OBJECTS:resources>)
    foreach(folder IN LISTS ARGN)
        find_sources(sources ${folder})
        list(FILTER sources EXCLUDE REGEX "/(app/main|core/pch)\\.cpp$")
        if(sources)
            add_qt_objects(${folder} ${sources})
            target_link_libraries(program INTERFACE $<TARGET_OBJECTS:${folder}>)
        endif()
    endforeach()
endfunction()
