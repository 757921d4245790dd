// Shows the groups that a search for similar files has found: the reference of a group and the selected file side
// by side, with all that tells them apart. What the buttons do, they do to the files that are shown.
#pragma once

#include "tools/search/similar/similarfileentry.h"

#include <QDialog>

class MyView;
class QLabel;
class QLineEdit;
class SimilarEntryModel;

namespace Ui {
class DlgSimilarResult;
}

class DlgSimilarResult : public QDialog {
    Q_OBJECT

public:
    explicit DlgSimilarResult(QWidget *parent);
    ~DlgSimilarResult() override;

    // True when a deletion has left no group.
    bool execFor(const QVector<SimilarFiles> &groups, SimilarMethod method);

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct Panel {
        MyView *view;
        QLineEdit *name, *folder;
        QLabel *size, *date, *type, *dimensions, *crc, *dimensionsCaption;
        SimilarFile file;
    };

    void setupPanels();
    void setupModel(const QVector<SimilarFiles> &groups);
    QModelIndex selectedIndex() const;
    void select(int row, int column);
    void showSelection();
    void fillPanel(Panel &panel, const SimilarFile &file);
    void showImageFacts(Panel &panel);

    void step(int columns);
    void onSortChanged(int item);
    void onThumbContextMenu(const QPoint &position);

    void deleteEntry(const SimilarFile &file);
    void copyEntry(const SimilarFile &file);
    void moveEntry(const SimilarFile &file);
    void removeEntry(const SimilarFile &file);

    std::unique_ptr<Ui::DlgSimilarResult> ui;
    SimilarMethod method = SameFileName;
    SimilarEntryModel *model = nullptr;
    Panel reference, selected;
};
