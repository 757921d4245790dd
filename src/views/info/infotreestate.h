// What the info trees remember from one file to the next. The pane holds it and stores it with its settings.
#pragma once

#include <QColor>
#include <QString>

struct InfoGroupSlot {
    QString currentRow; // the name of the tree's current row, kept in a view's first slot
    bool expanded = true;
};

struct InfoTreeState {
    static constexpr int slotCount = 31;

    InfoGroupSlot groups[slotCount];
    int columnWidth = 0; // of the one tree that has a header; 0 for none
    QColor alternateColor;
};
