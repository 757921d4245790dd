/*
 * Hands the program's name, description and file extensions to the platform's registration.
 */
#include "core/registration.h"

#include "platform/associations.h"

#include <QCoreApplication>

// Split at each single space, so a doubled one would yield an empty extension. The space that ends
// the first line keeps "hdr" and "crw" apart.
static const char openedExtensions[]
    = "bmp gif jpg jpe jif jfif jpeg jp2 jpc pcx png psd tga tif tiff webp emf wmf avif jxl heic heif exr hdr "
      "crw nef raf cr2 arw dng pef srf rw2 cr3 pic iff dds pbm pcd pgm ppm ras rle xbm xpm jxr ico icns cur sld";

bool registerWithSystem(const QString &program)
{
    const QString comment = QCoreApplication::translate("DlgSettingsIntegration",
        "Vistoria is a fast multi-format graphics browser, viewer, and converter. It reads more than 400 file "
        "formats.");
    return platform::registerApplication(program, "Vistoria", comment, QString(openedExtensions).split(' '));
}
