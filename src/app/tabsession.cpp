#include "app/tabsession.h"

#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "disk/archive/archivereader.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "platform/process.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewfilelist.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/forms.h"
#include "widgets/notice.h"

#include <QScopedValueRollback>

static const QLatin1String browserEntry("browser");
static const char holderKey[] = "Start/sessionHolder";
static const char windowsGroup[] = "LogoutTabs";

enum { Ask, Always, Never }; // Start/sessionFlag

// After a logout some desktops start each window again, by the name that they gave it.
static QString tabsOfThisWindow()
{
    return QString("%1/%2/").arg(windowsGroup, qApp->sessionId());
}

// The holder of tabs that were stored unasked. Nobody has said whether he wants those, so they come back in one window
// only: as long as their holder runs, another one that starts leaves them alone.
static QStringList thisProcess()
{
    // Process ids come again when the computer is started anew.
    return { QString::fromLatin1(QSysInfo::bootUniqueId()), QString::number(QCoreApplication::applicationPid()) };
}

static bool mayTakeTabs(const QSettings &store, bool opensOthers)
{
    // Who always wants them has them in each window.
    if (!store.contains(holderKey) || store.value("Start/sessionFlag", Ask).toInt() == Always)
        return true;
    const QStringList holder = store.value(holderKey).toStringList();
    const bool isHeld
        = holder.size() == 2 && holder[0] == thisProcess()[0] && platform::isProcessRunning(holder[1].toLongLong());
    return !opensOthers && !isHeld;
}

// Tabs of the last logout, or of another window. Who has only looked at a photo since then still finds them when he
// starts the program for itself.
static bool mustLeaveTabs(const QSettings &store, int ownTabs)
{
    return ownTabs < qMin(2, store.value("Start/session").toStringList().size()) && store.contains(holderKey)
        && store.value(holderKey).toStringList() != thisProcess()
        && store.value("Start/sessionFlag", Ask).toInt() != Never;
}

bool TabSession::isWanted(QWidget *window, bool mayAsk)
{
    const AppSettings *settings = AppSettings::instance();
    const int flag = settings->settings().value("Start/sessionFlag", Ask).toInt();
    if (flag == Never || !settings->useTabs)
        return false;
    if (flag != Ask || !mayAsk)
        return true;

    const QPointer<QMessageBox> box = newMessageBox(window, tr("Session"), tr("Do you want to save session?"),
        QMessageBox::Question, QMessageBox::Yes | QMessageBox::No);
    box->setInformativeText(tr("Saving many tabs may noticeably slow application reopening."));
    box->setDefaultButton(QMessageBox::No);
    box->setCheckBox(new QCheckBox(tr("Don't ask again")));
    moveToEndOfTabOrder({ box->checkBox() });
    const bool wanted = box->exec() == QMessageBox::Yes && box;
    if (box && box->checkBox()->isChecked())
        settings->settings().setValue("Start/sessionFlag", wanted ? Always : Never);
    delete box;
    return wanted;
}

// What the catalog had found, when the viewer pages through that. Else it is the file's folder.
static QByteArray originOf(const AbstractWindow *page)
{
    const auto *viewer = qobject_cast<const AbstractViewWindow *>(page);
    const ItemModel *list = viewer ? viewer->files()->model() : nullptr;
    const bool isFound = list && list->catalogRequest().kind != CatalogRequest::Empty;
    return isFound ? list->catalogRequest().toBytes() : QByteArray();
}

// False when the file is no longer found.
static bool openAmongFound(PageManager *pages, const QString &file, const CatalogRequest &origin)
{
    if (origin.kind == CatalogRequest::Empty)
        return false;
    ItemModel list;
    list.setCatalogRequest(origin, ":catalog");
    if (list.findRow(file) < 0)
        return false;
    pages->openInViewer(file, {}, {}, &list, true);
    return true;
}

static bool isInArchive(const QString &path)
{
    const ArchivedFile file = ArchivedFile::fromPath(path);
    return file && !ArchiveReader(file.archive).findEntry(file.innerPath).atEnd();
}

void TabSession::save(PageTabs *tabs, Occasion occasion)
{
    QStringList entries;
    QVariantList origins;
    int current = -1;
    if (!tabs->viewers().isEmpty()) {
        for (const AbstractWindow *page : tabs->pages<AbstractWindow>()) {
            if (qobject_cast<const BrowserWindow *>(page))
                entries.append(browserEntry);
            else if (qobject_cast<const BaseViewWindow *>(page) && QFileInfo(page->currentFilename()).isAbsolute())
                entries.append(page->currentFilename());
            if (origins.size() < entries.size())
                origins.append(originOf(page));
            // Not every tab has an entry.
            if (page == tabs->currentWidget())
                current = qMax(entries.size() - 1, 0);
        }
    }
    const bool hasSeveral = entries.size() > 1;
    if (!entries.isEmpty() && !isWanted(tabs->window(), occasion == Closing)) {
        entries.clear();
        origins.clear();
    }

    QSettings &store = AppSettings::instance()->settings();
    store.sync(); // another window may just have stored its tabs
    const auto write = [&](const QString &group) {
        store.setValue(group + "session", entries);
        store.setValue(group + "sessionOrigins", origins);
        store.setValue(group + "sessionIdx", current);
    };
    // The user may have cancelled a logout, or a login has started this window again, and he closes it now.
    if (occasion == Logout || store.contains(tabsOfThisWindow() + "session"))
        write(tabsOfThisWindow());
    // Who says No to several tabs wants none back.
    const bool isChosen = occasion == Closing && (hasSeveral || !entries.isEmpty());
    if (!isChosen && mustLeaveTabs(store, entries.size()))
        return;
    write("Start/");
    if (occasion == Closing)
        store.remove(holderKey);
    else // after an end the next that starts may take them
        store.setValue(holderKey, occasion == Logout ? thisProcess() : QStringList());
}

void TabSession::restore(PageManager *pages, PageTabs *tabs, int layout, bool opensOthers)
{
    AppSettings *settings = AppSettings::instance();
    QSettings &store = settings->settings();
    const bool isSameWindow = store.contains(tabsOfThisWindow() + "session");
    const QString group = isSameWindow ? tabsOfThisWindow() : "Start/";
    const QStringList entries = store.value(group + "session").toStringList();
    const int current = store.value(group + "sessionIdx", 0).toInt();
    const QVariantList origins = store.value(group + "sessionOrigins").toList();
    // The desktop starts all windows at once, or none. After a crash it may do so again.
    if (!isSameWindow)
        store.remove(windowsGroup);
    if (entries.isEmpty() || (!isSameWindow && !mayTakeTabs(store, opensOthers)))
        return;
    if (store.contains(holderKey))
        store.setValue(holderKey, thisProcess());
    tabs->updateLayout();
    constexpr int manyTabs = 6;
    if (entries.size() > manyTabs) {
        DlgMessage::ask(tabs->window(), tr("Session"),
            tr("Your previous session contains many loaded images, this can cause a slowdown!"),
            DlgMessage::LargeSession, DlgMessage::Notice);
    }

    // A dead server tells nothing about its files.
    const auto findMissing = [entries] {
        QSet<QString> missing;
        for (const QString &entry : entries) {
            if (!QFile::exists(entry) && !isInArchive(entry))
                missing.insert(entry);
        }
        return missing;
    };
    const QSet<QString> missing = askDiskBriefly(findMissing).value_or(QSet<QString>());
    QPointer<QWidget> currentPage;
    for (int i = 0; i < entries.size(); ++i) {
        if (entries[i] == browserEntry) {
            pages->startBrowser(PageManager::lastFolder(), layout);
        } else if (!missing.contains(entries[i])) {
            const QScopedValueRollback<uint> noQuestions(settings->showAgain, 0xffff);
            if (!openAmongFound(pages, entries[i], CatalogRequest::fromBytes(origins.value(i).toByteArray())))
                pages->open(entries[i], true);
        }
        if (i <= current)
            currentPage = tabs->currentWidget();
    }
    tabs->setCurrentWidget(currentPage);
}
