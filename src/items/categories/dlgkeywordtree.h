// Asks for the category that others are moved below or merged into. GUI thread.
#pragma once

#include <QList>

#include <optional>

class QWidget;

struct DlgKeywordTree {
    // The chosen tag id, -1 for the top level. The given categories, all below them and their present parents
    // can't be chosen.
    static std::optional<int> selectParent(QWidget *parent, const QList<int> &tagIds);
};
