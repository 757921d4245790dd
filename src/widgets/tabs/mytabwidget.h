// The pages of the main window under a MyTabBar that spans the whole width. Page i and tab i are
// always the same page.
#pragma once

#include <QWidget>

class MyTabBar;
class QBoxLayout;
class QStackedWidget;

class MyTabWidget : public QWidget {
    Q_OBJECT

public:
    enum Position { Top, Bottom, Left, Right };

    explicit MyTabWidget(QWidget *parent = nullptr);

    MyTabBar *tabBar() const { return tabs; }
    int addTab(QWidget *page, const QString &title);
    int insertTab(int index, QWidget *page, const QString &title);
    // Asks the page to close; when it agrees, it is taken out and deleted.
    void closeTab(int index);
    void closeTab(QWidget *page);
    // The page belongs to the caller again.
    void removeTab(QWidget *page);

    int count() const;
    int currentIndex() const;
    QWidget *currentWidget() const;
    QWidget *widget(int index) const;
    int indexOf(QWidget *page) const;
    void setCurrentIndex(int index);
    void setCurrentWidget(QWidget *page);

    // Hides the bar while there are fewer than two pages.
    void setTabBarAutoHide(bool on);
    void setTabBarVisible(bool visible);
    void setTabFlags(int index, int flags);
    void setTabIcon(int index, const QIcon &icon);
    void setTabToolTip(int index, const QString &tip);
    void setTabText(int index, const QString &title);
    void setMovable(bool movable);
    void setTabsClosable(bool closable);
    void setTabPosition(int position);
    void updateLayout();

signals:
    void currentAboutToBeChanged(int index);
    void currentChanged(int index);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void showTab(int index);
    void tabMoved(int from, int to);

    QStackedWidget *stack;
    MyTabBar *tabs;
    QBoxLayout *box;
    bool closing = false;
    bool autoHide = false;
};
