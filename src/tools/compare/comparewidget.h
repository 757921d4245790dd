// Up to four pictures side by side, in tabs, or two of them split by a line. What the user does to one
// view the others repeat, so that the best of a burst can be found at 100 %. One picture is marked: the
// keys and the thumbnails of the page mean it. GUI thread. The list belongs to the page.
#pragma once

#include <QPersistentModelIndex>
#include <QWidget>

#include <functional>

class CompareFrame;
class CompareWidgetAB;
class ItemModel;
class ItemSelection;
class MyBitmapView;
class QActionGroup;
class QCheckBox;
class QGridLayout;
class QItemSelectionModel;
class QRadioButton;
class QStackedWidget;
class QTabWidget;
class QToolBar;
struct SettingsPair;

class CompareWidget : public QWidget {
    Q_OBJECT

public:
    enum Mode { Normal = 0, Tabs = 1, SplitAB = 2 }; // stored

    explicit CompareWidget(QWidget *parent = nullptr);

    // The selection is that of the view which asked for the comparison.
    void setModel(ItemModel *model, const QItemSelectionModel *selection);
    void showInActiveView(const QModelIndex &index);
    MyBitmapView *activeView() const;
    // Empty for a view without a file.
    QString activeFile() const;
    void saveSettings() const;

    QToolBar *toolBar() const { return bar; }
    QAction *firstOption() const { return autoFitAction; }

signals:
    void viewActivated();
    void closeRequested();
    void openRequested(const QString &path, bool newTab);

private:
    struct Entry {
        CompareFrame *frame;
        QPersistentModelIndex index;
        // Against which a change of the scroll position is measured, to be passed on.
        QPoint recordedPosition;
    };
    using RowCommand = std::function<void(ItemModel *model, const QVector<int> &rows)>;

    // comparewidget.cpp
    void createToolBar();
    void createPages();
    void createShortcuts();
    CompareFrame *createFrame();
    QVector<SettingsPair> options() const;
    void restoreSettings();
    int shownCount() const;
    void setViewCount(int count);
    void setMode(int newMode);
    void arrangeFrames();
    void updateTabText(int i);
    void updateSplitAvailability();
    int indexOfFrame(const QWidget *frame) const;
    int indexOfView(const QObject *view) const;
    void activate(int i);
    void selectView(int i);
    void selectNextView();
    void loadIntoView(int i, const QString &path);
    void updateInfo(int i);
    void onInfo();
    // Takes the keys: the active view, or the split one.
    MyBitmapView *keyView() const;

    // comparewidget_linking.cpp
    void linkFrame(CompareFrame *frame);
    void onMousePressed(QWidget *frame, int button);
    void onMouseReleased();
    void onZoom(MyBitmapView *source, int zoom);
    void onFit(MyBitmapView *source, int mode);
    void onScrolled(MyBitmapView *source, Qt::Orientation direction, int position);
    void onAutoFit();
    void joinZoom(MyBitmapView *view);
    void matchZoom(const MyBitmapView *source, int zoom, MyBitmapView *follower) const;

    // comparewidget_commands.cpp
    void addFrameCommands(CompareFrame *frame);
    void enableCommands(const CompareFrame *frame, bool on);
    QModelIndex fileIndex(int i) const;
    QString filePath(int i) const;
    ItemSelection selectionForView(int i) const;
    void transferFile(bool move);
    void deleteViewFile();
    void removeView(int i);
    void removeLostFiles();
    void changeMarks(const QPersistentModelIndex &file, const RowCommand &change);
    void onRating(int rating);
    void onColourLabel(int label);
    void onTag();
    void onMenu(int i, const QPoint &globalPosition);

    ItemModel *model = nullptr;
    QVector<Entry> entries; // always four; those in use come first
    int viewCount = 4;
    int active = 0;
    int mode = Normal;
    const CompareFrame *alignedFrame = nullptr; // dragged alone, with the right button
    const MyBitmapView *zoomSource = nullptr;   // whose zoom leaves the others where they are

    QToolBar *bar;
    QAction *autoFitAction = nullptr;
    QCheckBox *autoFit, *grid, *info, *crc, *histogram;
    QActionGroup *countActions;
    QRadioButton *modeButtons[3];
    QStackedWidget *pages;
    QWidget *gridPage;
    QGridLayout *gridLayout;
    QTabWidget *tabs;
    CompareWidgetAB *splitPage;
};
