// Writes XMP values, as the XMP field panel gives them, into the files of a list.
#pragma once

#include "items/model/itemselection.h"
#include "items/operations/writtenfile.h"

#include <QVariantMap>

class ItemModel;
class QWidget;

// Any thread. Placeholders in braces stand for what they name in this file.
Written writeXmpValues(const QString &path, const QVariantMap &values, int flags);

// GUI thread. Returns when the files are written. False when the user stopped it or files failed, which are named.
// The flags are those of applyXmpFields().
bool runXmpJob(QWidget *parent, const ItemSelection &files, const QVariantMap &values, int flags);
// The "_xmp_" entries of the browser's tool bar.
bool applyXmpTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath);
