// The formats that the program treats specially, by a numbering of its own: the image library's
// indexes depend on which formats it was initialised with. Filled once, then read on any thread.
#pragma once

#include <QString>

namespace KnownFormat {
enum Id {
    Avif,
    Bmp,
    Eps,
    Exr,
    Fits,
    Gif,
    Ico,
    Iff,
    Hdri,
    Heic,
    Jif,
    Jpeg,
    Guetzli,
    Jpegli,
    Jp2,
    JpegXl,
    Jxr,
    Pcd,
    Pcx,
    Pdf,
    Png,
    Ps,
    Psd,
    Raw,
    Sgi,
    Soft,
    Tga,
    Tiff,
    WebP,
    Iwc,
    Wlm,
    Ecw,
    Wmp,
    Fpx,
    Wic,
    Count
};
}

// Right after the image library has been initialised.
void fillKnownFormats();
// -1 when the library lacks the format; 0 for an unknown id and before the table is filled.
int knownFormatIndex(int id);
bool isKnownFormatAvailable(int id);

bool isCameraRawFile(const QString &name);
bool isIconContainerFile(const QString &name);
