// A tab widget whose tabs can be hidden and come back between the same neighbours.
#pragma once

#include <QPointer>
#include <QTabWidget>

class MyTabWidgetEx : public QTabWidget {
    Q_OBJECT

public:
    explicit MyTabWidgetEx(QWidget *parent = nullptr);

    // A hidden page has no index.
    void setTabVisible(QWidget *page, bool visible);
    void setTabBarVisible(bool visible);

protected:
    void tabInserted(int index) override;

private:
    struct TabEntry {
        QPointer<QWidget> page;
        QString text;
    };

    QList<TabEntry> entries;
    bool internal = false;
};
