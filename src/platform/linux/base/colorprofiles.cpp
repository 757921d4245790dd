#include "platform/colorprofiles.h"

QString platform::adobeRgbCompatibleProfile()
{
    return QStringLiteral("/usr/share/color/icc/ghostscript/a98.icc");
}

QString platform::genericCmykProfile()
{
    return QStringLiteral("/usr/share/color/icc/ghostscript/default_cmyk.icc");
}
