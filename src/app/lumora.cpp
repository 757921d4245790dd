#include "app/lumora.h"

#include "app/about/aboutwindow.h"
#include "app/catalogstartup.h"
#include "app/commandline.h"
#include "app/launcher.h"
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "app/toolcommands.h"
#include "app/update/updatecheck.h"
#include "app/windowfitter.h"
#include "app/windowmodes.h"
#include "app/windowplace.h"
#include "browser/browserviewwindow.h"
#include "browser/browserwindow.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "core/product.h"
#include "core/unsavedwork.h"
#include "core/viewsettings.h"
#include "platform/clipboard.h"
#include "platform/session.h"
#include "settings/dlgsettings.h"
#include "tools/share/dlgplugins.h"
#include "viewer/baseviewwindow.h"
#include "views/files/copier/qtcopydialog.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"
#include "widgets/opendialogs.h"
#include "widgets/tabs/mytabbar.h"
#include "widgets/theme/theme.h"
#include "widgets/threadprogress.h"

#include <QDesktopServices>
#include <QDrag>

Lumora::Lumora(QWidget *parent, Qt::WindowFlags flags)
    : MyMainWindow(parent, flags)
    , place(new WindowPlace(this))
{
    openCatalogInBackground(this);
    applyStoredTheme();
    setWindowTitle(product::name);
    QApplication::setWindowIcon(QIcon(":/lumora/Resources/vistoria.png"));
    place->restore();
    createParts();
    updateCommands();

    if (AppSettings::instance()->fixFlicker) {
        setWindowOpacity(0);
        QTimer::singleShot(50, Qt::PreciseTimer, this, [this] { setWindowOpacity(1); });
    }
    // Setting up the network takes longer than showing a picture.
    QTimer::singleShot(1500, updates, &UpdateCheck::checkIfDue);
}

Lumora::~Lumora()
{
    platform::keepClipboardImage();
    AppSettings::instance()->tabIconify = tabs->tabBar()->isIconOnly();
    pages->deletePages();
}

void Lumora::storeWindowGeometry(const QByteArray &geometry)
{
    place->store(geometry);
    AppSettings::instance()->settings().setValue("Start/previousGeometry", fitter->previousGeometry);
}

void Lumora::createParts()
{
    menu = new MainMenu(this, globalCommands);
    tabs = new PageTabs(this);
    tabs->resize(size());
    setCentralWidget(tabs);
    modes = new WindowModes(this, tabs);
    fitter = new WindowFitter(this, tabs);
    fitter->previousGeometry = AppSettings::instance()->settings().value("Start/previousGeometry").toRect();
    pages = new PageManager(this, tabs, modes, menu);
    launcher = new Launcher(this, tabs, pages, modes, new ToolCommands(this, tabs, pages));
    updates = new UpdateCheck(this);
    shownShade = Theme::shade;
    connect(qApp, &QGuiApplication::paletteChanged, this, &Lumora::followTheme, Qt::QueuedConnection);

    connect(place, &WindowPlace::shownAgain, this, [this] {
        if (BrowserWindow *browser = pages->browser())
            browser->settlePanels();
    });
    connect(tabs, &PageTabs::captionChanged, this, [this](const QString &caption) {
        setWindowTitle(caption.isEmpty() ? product::name : caption + " - " + product::name);
    });
    connect(
        tabs->tabBar(), &MyTabBar::settingsRequested, this, [this] { runSettingsDialog(DlgSettings::TabsRequest); },
        Qt::QueuedConnection);
    connect(pages, &PageManager::browserCreated, this, [this](BrowserWindow *browser) {
        connect(browser, &BrowserWindow::settingsRequested, this, &Lumora::runSettingsDialog, Qt::QueuedConnection);
    });
    connect(pages, &PageManager::viewerCreated, this, [this](AbstractViewWindow *viewer) {
        connect(viewer, &AbstractViewWindow::settingsRequested, this, &Lumora::runSettingsDialog, Qt::QueuedConnection);
        connect(
            viewer, &AbstractViewWindow::resizeRequested, fitter,
            [this, viewer = QPointer<QWidget>(viewer)](QSize size, QSize zoomedSize, bool zoomed, bool fitDesktop) {
                if (viewer && viewer == tabs->currentWidget())
                    fitter->onResizeRequested(size, zoomedSize, zoomed, fitDesktop);
            },
            Qt::QueuedConnection);
    });
}

// The desktop may turn dark or light at any time.
void Lumora::followTheme()
{
    if (std::exchange(shownShade, Theme::shade) == Theme::shade)
        return;
    if (BrowserWindow *browser = pages->browser())
        browser->themeChanged();
    for (BaseViewWindow *viewer : tabs->viewers())
        viewer->settingsChanged(*ViewSettings::instance());
    if (BrowserViewWindow *viewer = pages->browserViewer())
        viewer->settingsChanged(*ViewSettings::instance());
}

void Lumora::updateCommands()
{
    const AppSettings *settings = AppSettings::instance();
    menu->setEnabled("cmd_settings", !(settings->policy & AppOptions::NoSettings));
    menu->setEnabled(
        "cmd_onTop", platform::canKeepOnTop(), tr("On this desktop, the menu of the window's title does it."));
    menu->setChecked("cmd_titleBar", !modes->isTitleBarHidden());
    menu->setChecked("cmd_tabsShow", settings->useTabs);
    menu->setChecked("cmd_tabsBottom", settings->tabsOnBottom);

    static const std::pair<const char *, product::Address> links[] = { { "cmd_web", product::Website },
        { "cmd_forum", product::Forum }, { "cmd_support", product::Support }, { "cmd_report", product::BugReports },
        { "cmd_wiki", product::Wiki }, { "cmd_donate", product::Donation } };
    for (const auto &[command, address] : links) {
        // A policy may have taken the command away.
        if (QAction *link = menu->action(command))
            link->setVisible(!product::address(address).isEmpty());
    }
}

void Lumora::processCommandLine(const CommandLine &commandLine, bool atStartUp)
{
    launcher->run(commandLine, atStartUp);
}

void Lumora::singleInstanceMessage(quint32, const QByteArray &message)
{
    // Not inside the socket's handler: opening may show a message and wait for the user.
    QTimer::singleShot(0, this, [this, message] {
        platform::bringToForeground(this);
        handedOver.append(message);
        if (handedOver.size() == 1)
            openHandedOver();
    });
}

void Lumora::openHandedOver()
{
    while (!handedOver.isEmpty()) {
        if (isDialogOrMenuOpen())
            return afterDialogsAndMenus(this, [this] { openHandedOver(); });
        processCommandLine(CommandLine::parse(decodeArguments(handedOver.takeFirst())), false);
        if (QWidget *page = tabs->currentWidget())
            page->setFocus();
    }
}

void Lumora::closeEvent(QCloseEvent *event)
{
    // A drag would keep mouse and keys from the questions, and the program from ending: its picture counts as a window.
    QDrag::cancel();
    const QByteArray geometry = modes->geometryToKeep();
    const bool confirmed = tabs->count() < 2
        || DlgMessage::confirm(this, QString(), tr("Do you want to quit?"), DlgMessage::Quit) == QMessageBox::Ok;
    event->setAccepted(confirmed && pages->askPagesToClose());
    if (!event->isAccepted())
        return;
    storeWindowGeometry(geometry);
    TabSession::save(tabs, TabSession::Closing);
    closed = true;
}

void Lumora::storeStateUnasked()
{
    storeTabsUnasked(TabSession::Ending);
    pages->storeBrowser();
}

void Lumora::storeTabsUnasked(TabSession::Occasion occasion)
{
    if (closed)
        return;
    storeWindowGeometry(modes->geometryToKeep());
    TabSession::save(tabs, occasion);
    pages->storePagesUnasked();
}

bool Lumora::askBeforeLogout()
{
    // Work that runs asks nothing, and goes on with whatever it has asked itself. To refuse unasked would be too early
    // for GNOME: its own question stays open then, and ends the program without another word.
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto work = std::find_if(windows.begin(), windows.end(), [](const QWidget *window) {
        return window->isVisible()
            && (qobject_cast<const MyProgressThreadDialog *>(window) || qobject_cast<const QtCopyDialog *>(window));
    });
    if (work != windows.end() || UnsavedWork::runs()) {
        // KDE keeps the notice above its parent only while that is there, and the work's own window goes.
        QWidget *parent = work != windows.end() ? (*work)->parentWidget() : nullptr;
        showMessage(
            parent ? parent : this, product::name, QCoreApplication::translate("Session", "Pictures aren't saved yet"));
        return false;
    }
    // Each asks about its own work, and gives up its preview of the picture, which may be saved next.
    while (QWidget *dialog = QApplication::activeModalWidget()) {
        // close() does nothing for one that asks already.
        QCloseEvent question;
        QCoreApplication::sendEvent(dialog, &question);
        if (!question.isAccepted())
            return false;
        dialog->hide();
    }
    return pages->askPagesToClose();
}

void Lumora::onQuit()
{
    close();
}

void Lumora::onAbout()
{
    if (!AppSettings::instance()->allInTab && !(QGuiApplication::keyboardModifiers() & Qt::ShiftModifier))
        showAboutDialog(this);
    else if (AboutWindow *page = tabs->pages<AboutWindow>().value(0))
        tabs->setCurrentWidget(page);
    else
        pages->addToolPage(new AboutWindow(this));
}

void Lumora::onPlugins()
{
    const QPointer<DlgPlugins> dialog = new DlgPlugins(this);
    dialog->execDialog();
    delete dialog;
}

void Lumora::onSettings()
{
    QWidget *page = tabs->currentWidget();
    runSettingsDialog(qobject_cast<BrowserWindow *>(page) ? DlgSettings::BrowserRequest
            : qobject_cast<AbstractViewWindow *>(page)    ? DlgSettings::ViewerRequest
                                                          : DlgSettings::GeneralRequest);
}

// Pages behind the current one are told too, or they would go on with the old settings.
void Lumora::connectSettingsDialog(const DlgSettings *dialog)
{
    const auto viewSettingsChanged = qOverload<const ViewSettings &>(&DlgSettings::settingsChanged);
    if (const BrowserWindow *browser = pages->browser()) {
        connect(dialog, viewSettingsChanged, browser, qOverload<const ViewSettings &>(&BrowserWindow::settingsChanged));
        connect(dialog, qOverload<const MyThumbSettings &>(&DlgSettings::settingsChanged), browser,
            qOverload<const MyThumbSettings &>(&BrowserWindow::settingsChanged));
        connect(dialog, &DlgSettings::thumbnailsMustBeRefreshed, browser, &BrowserWindow::thumbnailsMustBeRefreshed,
            Qt::QueuedConnection);
        connect(
            dialog, &DlgSettings::filesUpdateRequested, browser, &BrowserWindow::filesRefresh, Qt::QueuedConnection);
    }
    const auto connectViewer = [&](const AbstractViewWindow *viewer) {
        connect(dialog, viewSettingsChanged, viewer, &AbstractViewWindow::settingsChanged);
        connect(dialog, &DlgSettings::loadOptionsChanged, viewer, &AbstractViewWindow::onLoadOptionsChanged);
    };
    for (const BaseViewWindow *viewer : tabs->viewers())
        connectViewer(viewer);
    if (const BrowserViewWindow *viewer = pages->browserViewer())
        connectViewer(viewer);
    connect(dialog, &DlgSettings::tabSettingsChanged, tabs, &PageTabs::applyOptions);
}

void Lumora::runSettingsDialog(int request)
{
    const QPointer<DlgSettings> dialog = new DlgSettings(this);
    connectSettingsDialog(dialog);
    dialog->execAndApply(request);
    delete dialog;

    tabs->applyStoredOptions();
    updateCommands();
    const MyThumbSettings *browsing = MyThumbSettings::instance();
    if (!browsing->catalog.useCatalog && !browsing->metadataOptions.exportKeywords
        && !browsing->metadataOptions.updateSidecar) {
        DlgMessage::ask(this, QString(),
            tr("Catalog and Metadata are disabled - \nRating, Tag & Color labels will not be saved."),
            DlgMessage::CatalogDisabled, DlgMessage::Notice);
    }
}

void Lumora::onCheckUpdate()
{
    updates->checkNow();
}

void Lumora::onShowTabs()
{
    AppSettings::instance()->useTabs = menu->isChecked("cmd_tabsShow");
    tabs->updateBar();
}

void Lumora::onBottomTabs()
{
    AppSettings::instance()->tabsOnBottom = menu->isChecked("cmd_tabsBottom");
    tabs->updateBar();
}

void Lumora::onTop()
{
    modes->toggleOnTop();
}

void Lumora::onHideTitleBar()
{
    modes->toggleTitleBar();
}

void Lumora::onWeb()
{
    QDesktopServices::openUrl(product::address(product::Website));
}

void Lumora::onForum()
{
    QDesktopServices::openUrl(product::address(product::Forum));
}

void Lumora::onSupport()
{
    QDesktopServices::openUrl(product::address(product::Support));
}

void Lumora::onReport()
{
    QDesktopServices::openUrl(product::address(product::BugReports));
}

void Lumora::onWiki()
{
    QDesktopServices::openUrl(product::address(product::Wiki));
}

void Lumora::onDonate()
{
    QDesktopServices::openUrl(product::address(product::Donation));
}

#include "moc_lumora.cpp"
