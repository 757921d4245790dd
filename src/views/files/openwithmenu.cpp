#include "views/files/openwithmenu.h"

#include "core/displaytext.h"
#include "platform/shell.h"
#include "views/files/dlgopenwith.h"
#include "views/files/openwith.h"
#include "widgets/diskanswer.h"

#include <QApplication>
#include <QMenu>

constexpr int programsWithShortcut = 9;

OpenWithMenu::OpenWithMenu(QMenu *menu, QObject *parent, std::function<QString()> currentFile, bool withShortcuts)
    : QObject(parent)
    , menu(menu)
    , currentFile(std::move(currentFile))
    , withShortcuts(withShortcuts)
{
    // The shortcuts have to work before the menu is ever shown; the rest can wait for that.
    fill(false);
    connect(menu, &QMenu::aboutToShow, this, [this] { fill(true); });
    // Queued, since the change may come from one of the actions that filling deletes.
    connect(
        OpenWith::instance(), &OpenWith::programListChanged, this, [this] { fill(false); }, Qt::QueuedConnection);
}

void OpenWithMenu::fill(bool opening)
{
    if (!menu)
        return;
    menu->clear();
    const OpenWith *programs = OpenWith::instance();
    for (int i = 0; i < programs->paths.size(); ++i) {
        const QString &path = programs->paths[i];
        addEntry(opening ? QIcon(platform::typeIcon(path, askForOwnIcon(path), 16, 16)) : QIcon(),
            withoutAccessKey(programs->names.value(i)), { path, programs->parameters.value(i) },
            i < programsWithShortcut ? QKeySequence(Qt::ALT | Qt::Key(Qt::Key_1 + i)) : QKeySequence());
    }
    if (!programs->paths.isEmpty())
        menu->addSeparator();
    if (opening)
        addInstalledApplications();
    addEntry(QIcon(), tr("Associated program"), { "program" }, Qt::Key_F3);
    addEntry(QIcon(), tr("Associated editor"), { "editor" }, Qt::Key_F4);
    menu->addSeparator();
    menu->addAction(tr("Configure programs..."), this, &OpenWithMenu::onConfig);
}

void OpenWithMenu::addInstalledApplications()
{
    // Without its folder, which may lie on a server that has gone.
    const QString file = currentFile().section('/', -1);
    if (file.isEmpty())
        return;
    const QStringList &listed = OpenWith::instance()->names;
    for (const platform::Application &application : platform::otherApplicationsFor(file)) {
        if (!listed.contains(application.name))
            addEntry(application.icon, withoutAccessKey(application.name), { "application", application.id }, {});
    }
    menu->addSeparator();
}

void OpenWithMenu::addEntry(
    const QIcon &icon, const QString &text, const QStringList &entry, const QKeySequence &shortcut)
{
    QAction *action = menu->addAction(icon, text, this, [this, entry] { emit openWith(entry); });
    action->setData(entry);
    if (withShortcuts)
        action->setShortcut(shortcut);
}

void OpenWithMenu::onConfig()
{
    OpenWith *programs = OpenWith::instance();
    const QPointer<DlgOpenWith> dialog
        = new DlgOpenWith(programs->names, programs->paths, programs->parameters, QApplication::activeWindow());
    dialog->editPrograms();
    delete dialog;
    emit programs->programListChanged();
}

#include "moc_openwithmenu.cpp"
