# Everything comes from Debian's packages; packages.txt lists them.

find_package(Qt5 5.15 REQUIRED COMPONENTS
    Concurrent Core DBus Gui MultimediaWidgets Network PrintSupport QuickWidgets Svg Test WaylandClient Widgets
    X11Extras XkbCommonSupport)
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)

pkg_check_modules(libraryCodecs REQUIRED IMPORTED_TARGET lcms2 libdeflate libjpeg libpng zlib)
pkg_check_modules(programLibraries REQUIRED IMPORTED_TARGET lcms2 libdeflate minizip sqlite3 zimg zlib)
pkg_check_modules(xcb REQUIRED IMPORTED_TARGET xcb xcb-keysyms xcb-xfixes xkbcommon)
pkg_check_modules(wayland REQUIRED IMPORTED_TARGET wayland-client wayland-protocols)
pkg_check_modules(session REQUIRED IMPORTED_TARGET sm ice)
pkg_get_variable(waylandProtocols wayland-protocols pkgdatadir)
find_program(waylandScanner wayland-scanner REQUIRED)
pkg_check_modules(exempi REQUIRED IMPORTED_TARGET exempi-2.0)
pkg_check_modules(video REQUIRED IMPORTED_TARGET libavcodec libavformat libavutil libswscale mpv)

find_path(dlibHeaders dlib/image_processing/frontal_face_detector.h REQUIRED)
find_library(dlibLibrary dlib REQUIRED)

# These are opened at their first use, so only their headers and names are needed.
pkg_check_modules(optionalCodecs REQUIRED libopenjp2 OpenEXR)
find_path(jxrHeaders JXRGlue.h PATH_SUFFIXES jxrlib REQUIRED)
find_path(qrcodegenHeaders qrcodegen/qrcodegen.h REQUIRED)
find_path(curlHeaders curl/curl.h REQUIRED)
find_path(saneHeaders sane/sane.h REQUIRED)

# A library's file is named after its interface (libavif.so.15, libavif.so.16), which has to be that of the headers.
set(openedLibraries archive avif charls curl gomp heif jbig2dec jxl jxrglue mediainfo OpenEXR openjp2 qrcodegen raw_r
    sane squish webp webpdemux webpmux)
set(rows "")
foreach(name IN LISTS openedLibraries)
    find_library(${name}Library ${name} HINTS ${CMAKE_CXX_IMPLICIT_LINK_DIRECTORIES} REQUIRED)
    execute_process(COMMAND ${CMAKE_OBJDUMP} -p ${${name}Library}
        OUTPUT_VARIABLE headers COMMAND_ERROR_IS_FATAL ANY)
    if(NOT headers MATCHES "SONAME +([^\n]+)")
        message(FATAL_ERROR "${${name}Library} is no shared library")
    endif()
    string(APPEND rows "    { \"${name}\", \"${CMAKE_MATCH_1}\" },\n")
endforeach()
file(CONFIGURE OUTPUT generated/openedlibraries.inc CONTENT "${rows}" @ONLY)
