#include "tools/print/printpresets.h"

#include "core/listfile.h"

#include <QRegularExpression>

PrintPreset parsePrintPreset(const QString &line)
{
    static const QRegularExpression pattern(R"(^\s*(\d+(?:\.\d+)?)x(\d+(?:\.\d+)?)([ci])\s*(?:,(.*))?$)");
    const QRegularExpressionMatch match = pattern.match(line);
    if (!match.hasMatch())
        return {};
    const double unit = match.captured(3) == "i" ? 72 : 72 / 2.54;
    const QString label = match.captured(4).simplified();
    return { label.isEmpty() ? match.captured(0).simplified() : label,
        QSizeF(match.captured(1).toDouble(), match.captured(2).toDouble()) * unit };
}

QList<PrintPreset> readPrintPresets()
{
    QList<PrintPreset> presets;
    for (const QString &line : readPresetLines("PrintPresets.txt")) {
        const PrintPreset preset = parsePrintPreset(line);
        if (!preset.size.isEmpty())
            presets += preset;
    }
    return presets;
}
