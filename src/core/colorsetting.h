// Colours in the settings are the text "red green blue", or "red green blue alpha".
#pragma once

#include <QColor>

class QSettings;

QString colorToText(const QColor &color, bool withAlpha = false);
QColor colorFromText(const QString &text, const QColor &fallback = QColor(), bool withAlpha = false);

QColor readColorSetting(QSettings &settings, const QString &key, const QColor &fallback, bool withAlpha = false);
void saveColorSetting(QSettings &settings, const QString &key, const QColor &color, bool withAlpha = false);
