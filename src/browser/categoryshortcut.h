// The keys that users gave their categories, as shortcuts of one window, which owns it.
#pragma once

#include <QList>
#include <QObject>

class QShortcut;

class CategoryShortcut : public QObject {
    Q_OBJECT

public:
    explicit CategoryShortcut(QWidget *window);

signals:
    // Several categories may share a key.
    void shortcutActivated(const QList<int> &tagIds);

private:
    void createShortcuts();
    void onCategoryShortcut(const QString &shortcut);

    QWidget *const window;
    QList<QShortcut *> shortcuts;
};
