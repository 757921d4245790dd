// The fields that the metadata transfer can fill, and the work on one file.
#pragma once

#include "items/operations/writtenfile.h"

#include <QList>
#include <QStringList>

class DescriptionFile;

struct TransferField {
    const char *label; // a row without a name opens a submenu of this title
    const char *name;  // on the screen and in the settings
    const char *tag;   // ExifTool's; null for the folder's description file
    const char *context;
    int dataset = 0; // of IPTC
};

extern const QList<TransferField> transferFields;
const TransferField *findTransferField(const QString &name);
bool isDateField(const TransferField &field);

// A field with the template for its text. A date is written "yyyyMMdd hh:mm:ss".
struct TransferEntry {
    const TransferField *field;
    QString source;
};

// Any thread. The descriptions are saved by the caller. A file that got all but the IPTC fields is added to the list.
Written transferFile(
    const QString &path, const QList<TransferEntry> &entries, DescriptionFile &descriptions, QStringList *withoutIptc);
