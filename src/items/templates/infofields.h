// The fields that can be chosen as thumbnail labels. The settings store row indexes.
#pragma once

#include "items/templates/templatedata.h"

#include <QStringList>

class QListWidget;

constexpr int infoFieldCount = 78;

// A TemplateFieldId; 0 for a row outside the table.
int infoFieldId(int row);
QString infoFieldLabel(int row);
// 0 to 4 for the custom rows, else -1.
int infoFieldCustomLabelIndex(int row);
bool infoFieldIsFilename(int row);
bool infoFieldNeedsImageInfo(int row);
// `data.path` must be set.
void evaluateInfoField(int row, QString &output, const TemplateData &data, const QStringList &customLabels);
void fillInfoFieldList(QListWidget *available, QListWidget *chosen, const QList<int> &chosenRows);
