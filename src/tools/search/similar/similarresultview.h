// The table of the groups. Up and Down also reach a group that is shorter than the one before: its last file.
#pragma once

#include <QTreeView>

class SimilarResultView : public QTreeView {
public:
    using QTreeView::QTreeView;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
