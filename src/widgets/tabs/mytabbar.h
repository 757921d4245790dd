// The tab bar of the main window. It only reports what the user asks for; its owner acts on it.
#pragma once

#include <QTabBar>

class QMenu;

class MyTabBar : public QTabBar {
    Q_OBJECT

public:
    enum TabFlag { Closable = 1, AcceptsDrops = 2, Duplicable = 4 };

    explicit MyTabBar(QWidget *parent = nullptr);

    int tabFlags(int index) const;
    void setTabFlags(int index, int flags);
    void setTabTitle(int index, const QString &title);
    void insertTitledTab(int index, QWidget *page, const QString &title);
    void setTabsClosable(bool on);
    bool isIconOnly() const { return onlyIcons; }
    void setIconOnly(bool on);
    // A positive width is the width of every tab.
    void setMaxTabWidth(int width);

public slots:
    void closeCurrentTab();

signals:
    void otherTabsCloseRequested(int index);
    void openRequested(int index, const QStringList &filenames);
    void tabDoubleClicked(int index);
    void tabCopyRequested(int index);
    void settingsRequested();

protected:
    QSize tabSizeHint(int index) const override;
    QSize minimumTabSizeHint(int index) const override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void setTabValue(int index, const QString &key, const QVariant &value);
    void addShortcuts();
    void stepTab(int step);
    void relayoutTabs();
    void onContextMenuRequested(const QPoint &position);
    void fillBarMenu(QMenu *menu);
    void fillTabMenu(QMenu *menu, int index);

    int maxTabWidth = -1;
    bool onlyIcons = false;
    bool closable = false;
};
