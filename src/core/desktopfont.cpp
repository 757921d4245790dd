#include "core/desktopfont.h"

#include <QFont>
#include <QSettings>

void forgetDesktopFont(QSettings &settings)
{
    static const QString keys[] = { "Appearance/labelFont", "Viewer/infoFont" };
    const QVariant stored[] = { settings.value(keys[0]), settings.value(keys[1]) };
    // Who chose one has two different ones. What the user chose since then is stored as a text.
    const bool isSame = stored[0] == stored[1];
    const QFont desktop;
    for (int i = 0; i < 2; ++i) {
        if (stored[i].type() != QVariant::Font)
            continue;
        const QFont font = stored[i].value<QFont>();
        const bool wasEnlarged
            = isSame && font.family() == desktop.family() && font.pointSizeF() < desktop.pointSizeF();
        if (font == desktop || wasEnlarged)
            settings.setValue(keys[i], QString());
    }
}
