// The tab that compares pictures: the views, and the thumbnails of their folder. A thumbnail that is
// picked goes into the marked view. It has a list of its own, so that the browser may go elsewhere.
#pragma once

#include "core/fileviewsettings.h"
#include "widgets/abstractwindow.h"

class CompareWidget;
class ItemModel;
class ItemSelectionModel;
class QComboBox;
class QItemSelectionModel;
class QSplitter;
class ThumbStrip;

class CompareWindow : public AbstractWindow {
    Q_OBJECT

public:
    explicit CompareWindow(QWidget *parent);
    ~CompareWindow() override;

    // Model and selection of the view whose selected pictures are to be compared.
    void setModel(const ItemModel *source, const QItemSelectionModel *selection);

    QMenuBar *menuBar() const override { return nullptr; }
    QList<QToolBar *> toolBars() const override { return {}; }
    QIcon icon() const override;
    QString title() const override;
    QString currentFilename() const override { return title(); }
    void changeVisibility(bool) override {}
    void setFullScreenMode(bool) override {}

signals:
    void openRequested(const QString &path, bool newTab);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void createStripBox();
    void placeStrip(int place);
    void followActiveView();
    void onSelectionChanged(const QItemSelection &selected);

    const int number;
    QSplitter *splitter;
    CompareWidget *comparison;
    ThumbStrip *strip;
    QComboBox *stripPlace;
    FileViewSettings listSettings; // a copy, so that the browser's filter stays as it is
    ItemModel *files = nullptr;
    ItemSelectionModel *picked = nullptr;
    bool losesRows = false;
    bool follows = false;
};
