# The program looks for all that belongs to it in its own folder, so everything goes into one,
# and a link in bin/ starts it. The installation may lie below any prefix.
set(programFolder lib/vistoria)

install(TARGETS vistoria Faultnote Typebind DESTINATION ${programFolder})
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/ DESTINATION ${programFolder}
    FILES_MATCHING PATTERN "*.so" PATTERN "*.txt" PATTERN "UI/*" REGEX "/AddOn/" PATTERN "*.qm")
install(FILES resources/icons/own/program.svg DESTINATION share/icons/hicolor/scalable/apps RENAME vistoria.svg)

# The prefix is known only when installing, and its bin/ need not be in the PATH.
install(CODE "
    get_filename_component(prefix \"\${CMAKE_INSTALL_PREFIX}\" ABSOLUTE)
    set(root \"\$ENV{DESTDIR}\${prefix}\")
    file(MAKE_DIRECTORY \"\${root}/bin\")
    file(CREATE_LINK ../${programFolder}/vistoria \"\${root}/bin/vistoria\" SYMBOLIC)
    configure_file(\"${PROJECT_SOURCE_DIR}/resources/vistoria.desktop.in\"
        \"\${root}/share/applications/vistoria.desktop\" @ONLY)
    # Desktops look up there who opens photos. Below DESTDIR a package is made, whose system does this by itself.
    if(\"\$ENV{DESTDIR}\" STREQUAL \"\")
        execute_process(COMMAND update-desktop-database \"\${root}/share/applications\")
    endif()
")
