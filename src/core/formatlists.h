// The image formats as file dialogs and combo boxes offer them. Lists of writable formats keep to
// the user's choice in "General/formats". GUI thread.
#pragma once

#include "libzov/core/zov.h"

#include <QMap>
#include <QStringList>
#include <QVector>

class QComboBox;

struct FormatEntry {
    QString text;
    int formatIndex = -1;
};

// A file dialog's filter text; the map gets the format index of each entry.
QString writeFormatsFilter(QMap<QString, int> &map, bool writable);
// The entries of the save dialog.
QVector<FormatEntry> formatFilterList(bool mostUsedFirst);

// The entries of a combo box, whose item data is the format index.
QVector<FormatEntry> buildFormatList();
void fillSaveFormatCombo(QComboBox *combo);
int currentFormatIndex(const QComboBox *combo);
bool hasExtensionOf(const QString &path, int formatIndex);
bool selectFormatByName(QComboBox *combo, const QString &shortName);
