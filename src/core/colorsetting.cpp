#include "core/colorsetting.h"

#include <QSettings>

QString colorToText(const QColor &color, bool withAlpha)
{
    const QString text = QString("%1 %2 %3").arg(color.red()).arg(color.green()).arg(color.blue());
    return withAlpha ? text + ' ' + QString::number(color.alpha()) : text;
}

QColor colorFromText(const QString &text, const QColor &fallback, bool withAlpha)
{
    const QStringList parts = text.split(' ');
    if (parts.size() != 3 && !(withAlpha && parts.size() == 4))
        return fallback;
    return QColor(parts[0].toInt(), parts[1].toInt(), parts[2].toInt(), parts.value(3, "255").toInt());
}

QColor readColorSetting(QSettings &settings, const QString &key, const QColor &fallback, bool withAlpha)
{
    return colorFromText(settings.value(key).toString(), fallback, withAlpha);
}

void saveColorSetting(QSettings &settings, const QString &key, const QColor &color, bool withAlpha)
{
    settings.setValue(key, colorToText(color, withAlpha));
}
