/*
 * Keeps the recent files in memory and rebuilds a menu from them whenever that menu is about to
 * show. load() remembers the stored list as a base, and save() merges against it what other
 * instances have stored since. A chosen entry goes back through add(), so it is at the top before
 * open() is emitted.
 */
#include "views/folders/recentfilesmenu.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "platform/shell.h"
#include "views/folders/recentfolder.h"
#include "widgets/diskanswer.h"

static const char settingsKey[] = "Start/RecentFiles";

void RecentFilesMenu::load(QSettings &settings)
{
    files = loaded = settings.value(settingsKey).toStringList();
}

void RecentFilesMenu::save(QSettings &settings)
{
    const AppSettings *options = AppSettings::instance();
    const QStringList stored = settings.value(settingsKey).toStringList();
    settings.setValue(settingsKey,
        options->purgeRecent ? QStringList() : mergedRecentList(files, loaded, stored, options->maxRecent));
    // The base is this instance's list and not the merged one, so the entries of others still
    // count as new at the next save.
    loaded = files;
}

void RecentFilesMenu::add(const QString &path)
{
    if (!enabled || path.startsWith("//") || path.startsWith("\\\\"))
        return;
    const int maxCount = AppSettings::instance()->maxRecent;
    files.removeAll(path);
    // Trimming before the prepend keeps a full list at its limit: with a limit of 3 and three
    // other files, the oldest goes and the new one makes three again.
    if (!files.isEmpty() && files.size() >= maxCount)
        files.removeLast();
    if (maxCount > 0)
        files.prepend(path);
}

void RecentFilesMenu::install(QMenu *menu)
{
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { onMenuShow(menu); });
    connect(menu, &QMenu::triggered, this, &RecentFilesMenu::onAction);
}

void RecentFilesMenu::clear()
{
    files.clear();
}

void RecentFilesMenu::onMenuShow(QMenu *menu)
{
    menu->clear();
    if (files.isEmpty()) {
        menu->addAction(tr("(none)"))->setEnabled(false);
        return;
    }
    const QFontMetrics metrics = menu->fontMetrics();
    const auto findMissing = [paths = files] {
        QSet<QString> missing;
        for (const QString &path : paths) {
            if (!QFileInfo::exists(path))
                missing.insert(path);
        }
        return missing;
    };
    // Without an answer in time nothing counts as missing, and every entry stays enabled.
    const QSet<QString> missing = askDiskBriefly(findMissing).value_or(QSet<QString>());
    for (const QString &path : qAsConst(files)) {
        QString text = metrics.elidedText(path, Qt::ElideMiddle, 60 * metrics.horizontalAdvance('X'));
        QAction *action = menu->addAction(platform::typeIcon(path, QString(), 16, 16), withoutAccessKey(text));
        // The label may be elided, so the full path travels in the data.
        action->setData(path);
        action->setEnabled(!missing.contains(path));
    }
    menu->addSeparator();
    menu->addAction(tr("Clear"), this, &RecentFilesMenu::clear);
}

void RecentFilesMenu::onAction(QAction *action)
{
    const QString path = action->data().toString();
    // "Clear" carries no path and has its own slot, yet the menu's triggered signal reports it
    // here too.
    if (path.isEmpty())
        return;
    add(path);
    emit open(path);
}

#include "moc_recentfilesmenu.cpp"
