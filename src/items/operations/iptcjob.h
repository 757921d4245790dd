// Writes one set of IPTC values to many files of the file list, on a worker.
#pragma once

#include "items/operations/iptcwriter.h"
#include "metadata/iptc/iptcfields.h"

#include <QVector>

class ItemModel;
class QWidget;
class SelectionSource;

struct setIPTCStruct {
    IptcFields fields;
    IptcWriteOptions options;
};

// GUI thread. Returns when the job has ended. False when the user stopped it or files failed, which are named.
bool runIptcJob(QWidget *parent, ItemModel *model, const QVector<int> &rows, const setIPTCStruct &job);
// The "_iptc_" entries of the browser's tool bar.
bool applyIptcTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath);
