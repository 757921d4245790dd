// The category tree as a menu, for assigning a category to the selected files. GUI thread.
#pragma once

#include "widgets/modelmenu.h"

class CategoryMenu : public ModelMenu {
    Q_OBJECT

public:
    explicit CategoryMenu(QWidget *parent = nullptr);

    QList<QAction *> extraActions; // shown above the categories

signals:
    void set(int cat_id, bool assigned);

protected:
    bool prePopulated() override;

private:
    void onActivated(const QModelIndex &index);
};
