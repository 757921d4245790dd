// Asks for the category that others are moved below or merged into. GUI thread.
#pragma once

#include <QList>

#include <optional>

class QWidget;

struct DlgKeywordTree {
    enum Purpose { NewParent, MergeTarget };
    // The chosen tag id, -1 for the top level. The given categories can't be chosen. What moves can't go below itself
    // nor where it is, and nothing can be merged with the top level, which is no category.
    static std::optional<int> select(QWidget *parent, const QList<int> &tagIds, Purpose purpose);
};
