// What stands on the tool bars of browser and viewer, from a ".bar" file or the windows' default
// lists, and the size and set of their icons. GUI thread.
#pragma once

#include "core/mysingleton.h"

#include <QIcon>
#include <QObject>
#include <QVector>

struct ToolBarEntry {
    static constexpr char newBarName[] = "_bar_";
    // The user's own buttons: a program or batch script, an IPTC template, an XMP template.
    static constexpr char programName[] = "_cmd_", iptcName[] = "_iptc_", xmpName[] = "_xmp_";

    static ToolBarEntry parse(const QString &line);
    // None of the texts may hold a ";".
    QString toLine() const;
    bool isCustom() const { return name == programName || name == iptcName || name == xmpName; }

    QByteArray name; // a command, separatorName or one of the above
    QString label, target, icon, arguments;
};

using ToolBarEntries = QVector<ToolBarEntry>;

class ToolBarManager : public QObject, public MySingleton<ToolBarManager> {
    Q_OBJECT

public:
    // An empty name forgets the file and keeps the entries.
    void load(const QString &name);
    bool readFile(const QString &path);
    static bool writeFile(const QString &path, const ToolBarEntries &browser, const ToolBarEntries &viewer);
    static bool save(const QString &name, const ToolBarEntries &browser, const ToolBarEntries &viewer);

    // The default list counts only while no file is in use: a file's empty section means no buttons.
    ToolBarEntries definition(const char *menuName, const char *const *defaultList);
    static QIcon entryIcon(const ToolBarEntry &entry, int width, int height);

    // A set of "UI/toolbar.ini"; an unknown or unusable one changes nothing.
    void setIconSet(const QString &name);

    QString fileName; // empty when no file is in use
    ToolBarEntries viewerEntries, browserEntries;
    int iconSize = 24;
    QString iconSetFolder;

signals:
    void toolbarChanged();
};

// The desktop's icon of a file; "file,index" picks a picture of an icon file. Null when there is none.
QPixmap shellIconPixmap(const QString &path, int width, int height);
