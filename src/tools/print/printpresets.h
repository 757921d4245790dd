// The paper sizes for photos that the user can choose by name.
#pragma once

#include <QList>
#include <QSizeF>
#include <QString>

struct PrintPreset {
    QString label;
    QSizeF size; // in points
};

// Lines such as "10x15c,Photo 10x15" in centimetres and "4x6i,Photo 4x6" in inches; others are left out.
PrintPreset parsePrintPreset(const QString &line);
QList<PrintPreset> readPrintPresets();
