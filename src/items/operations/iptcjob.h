// Writes one set of IPTC values to many files of the file list, on a worker and under a progress dialog.
#pragma once

#include "items/operations/iptcwriter.h"
#include "metadata/iptc/iptcfields.h"

#include <QVector>

#include <list>

class ProgressSignalObject1;
class QWidget;
class SelectionSource;

struct setIPTCStruct {
    // Runs on the worker, with copies of the model's records. Answers how many of them failed.
    int operator()(std::list<ItemData> &items, ProgressSignalObject1 *progress) const;

    IptcFields fields;
    IptcWriteOptions options;
};

// GUI thread. Returns when the job has ended; tells the user when files failed, and then answers false.
bool runIptcJob(QWidget *parent, ItemModel *model, const QVector<int> &rows, const setIPTCStruct &job);
// The "_iptc_" entries of the browser's tool bar.
bool applyIptcTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath);
