// The catalog's categories, one column for each level, from which keywords are picked. GUI thread.
#pragma once

#include <QColumnView>

class CategoryColumnView : public QColumnView {
    Q_OBJECT

public:
    explicit CategoryColumnView(QWidget *parent = nullptr);

    void showCategories();
    // "Places|Europe|Oslo"; with its parents also "Places|Europe" and "Places".
    QStringList keywordsOf(const QModelIndex &category, bool withParents) const;
};
