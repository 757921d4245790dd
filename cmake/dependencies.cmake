# Everything comes from Debian's packages; packages.txt lists them.

find_package(Qt5 5.15 REQUIRED COMPONENTS
    Concurrent Core DBus Gui MultimediaWidgets Network PrintSupport QuickWidgets Svg Test WaylandClient Widgets
    X11Extras XkbCommonSupport)
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)

pkg_check_modules(libraryCodecs REQUIRED IMPORTED_TARGET lcms2 libdeflate libjpeg libpng zlib)
pkg_check_modules(programLibraries REQUIRED IMPORTED_TARGET lcms2 libdeflate minizip sqlite3 zimg zlib)
pkg_check_modules(xcb REQUIRED IMPORTED_TARGET xcb xcb-keysyms xcb-xfixes)
pkg_check_modules(wayland REQUIRED IMPORTED_TARGET wayland-client wayland-protocols)
pkg_get_variable(waylandProtocols wayland-protocols pkgdatadir)
find_program(waylandScanner wayland-scanner REQUIRED)
pkg_check_modules(exempi REQUIRED IMPORTED_TARGET exempi-2.0)
pkg_check_modules(video REQUIRED IMPORTED_TARGET libavcodec libavformat libavutil libswscale mpv)

find_path(dlibHeaders dlib/image_processing/frontal_face_detector.h REQUIRED)
find_library(dlibLibrary dlib REQUIRED)

# These are opened at their first use, so only their headers are needed.
pkg_check_modules(optionalCodecs REQUIRED libopenjp2 OpenEXR)
find_path(jxrHeaders JXRGlue.h PATH_SUFFIXES jxrlib REQUIRED)
find_path(qrcodegenHeaders qrcodegen/qrcodegen.h REQUIRED)
find_path(curlHeaders curl/curl.h REQUIRED)
find_path(saneHeaders sane/sane.h REQUIRED)
