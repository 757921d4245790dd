// The user's own keys, from a ".keys" file. A command without an entry keeps the key of its table
// row; an entry with an empty key takes that away. GUI thread.
#pragma once

#include "core/mysingleton.h"

#include <QKeySequence>
#include <QObject>

struct CommandSet;

using ShortcutEntry = QPair<QByteArray, QKeySequence>;
using ShortcutEntries = QList<ShortcutEntry>;

class ShortcutManager : public QObject, public MySingleton<ShortcutManager> {
    Q_OBJECT

public:
    // An empty name forgets the file and keeps the keys.
    void load(const QString &name);
    bool readFile(const QString &path);
    static bool writeFile(const QString &path, const ShortcutEntries &browser, const ShortcutEntries &viewer);
    static bool save(const QString &name, const ShortcutEntries &browser, const ShortcutEntries &viewer);

    void setKeys(const ShortcutEntries &browser, const ShortcutEntries &viewer);
    const ShortcutEntries &keys(const char *menuName) const;
    const QKeySequence &shortcut(const char *menuName, const QByteArray &command) const;
    bool contains(const char *menuName, const QByteArray &command) const;
    // The user's own, or that of the table row.
    QKeySequence keyInUse(const CommandSet &commands, const QByteArray &command) const;

    QString fileName; // empty when no file is in use

signals:
    void shortcutChanged();

private:
    const ShortcutEntry *find(const char *menuName, const QByteArray &command) const;

    ShortcutEntries browserKeys, viewerKeys; // sorted
};
