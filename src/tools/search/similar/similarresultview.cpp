#include "tools/search/similar/similarresultview.h"

#include "tools/search/similar/similarentrymodel.h"

void SimilarResultView::keyPressEvent(QKeyEvent *event)
{
    const QPersistentModelIndex before = currentIndex();
    QTreeView::keyPressEvent(event);
    const auto *entries = qobject_cast<SimilarEntryModel *>(model());
    const int step = event->key() == Qt::Key_Up ? -1 : event->key() == Qt::Key_Down ? 1 : 0;
    if (!entries || !step || !before.isValid() || currentIndex() != before)
        return;
    const int row = before.row() + step;
    if (row >= 0 && row < entries->rowCount())
        setCurrentIndex(entries->index(row, entries->groupSize(row) - 1));
}
