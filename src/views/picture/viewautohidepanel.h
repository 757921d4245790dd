// The two panels of a full-screen viewer: the thumbnail strip along the top and the info pane along
// the right edge. Each is built when first opened, and floats over the image until the mouse moves
// on, unless it is pinned beside it. A child of the window.
#pragma once

#include <QPointer>

class ItemModel;
class ItemSelectionModel;
class MyView;
class PreviewInfo;
class QAbstractButton;
class QMainWindow;
class QSplitter;
class ThumbStrip;

class ViewAutoHidePanel : public QObject {
    Q_OBJECT

public:
    ViewAutoHidePanel(QMainWindow *window, MyView *view);

    // Without a selection model the strip leaves out the folders, and reports with fileChosen().
    void openThumbPanel(ItemModel *model, ItemSelectionModel *selection, const QString &file);
    void openInfoPanel(ItemModel *model, ItemSelectionModel *selection);
    // Keeps the strip in step with the window.
    void followFile(const QString &file);
    // Gives the window its own central widget back.
    void closePanels();

public slots:
    // Whatever floats.
    void hide();
    void onThumbAutoHide(bool pinned);
    void onInfoAutoHide(bool pinned);

signals:
    void fileChosen(const QString &file);

private:
    int infoPanelWidth() const;
    struct Panel {
        bool isPinned() const;

        QWidget *frame = nullptr;
        QAbstractButton *pin = nullptr;
    };

    Panel createPanel(QWidget *content, void (ViewAutoHidePanel::*onPinned)(bool));
    void letFloat(const Panel &panel);
    void createSplitters();

    QMainWindow *const window;
    MyView *const view;
    QWidget *const central;
    Panel thumbPanel;
    Panel infoPanel;
    ThumbStrip *strip = nullptr;
    PreviewInfo *infoPane = nullptr;
    QSplitter *verticalSplitter = nullptr;
    QSplitter *horizontalSplitter = nullptr;
    QPointer<ItemModel> stripSource;
    bool sourceDrewThumbnails = false;
    bool following = false;
};
