#include "app/pagetabs.h"

#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "viewer/baseviewwindow.h"
#include "widgets/tabs/mytabbar.h"

PageTabs::PageTabs(QWidget *parent)
    : MyTabWidget(parent)
{
    setObjectName("MainTab");
    setMovable(true);
    tabBar()->setIconOnly(AppSettings::instance()->tabIconify);
    applyStoredOptions();

    connect(this, &MyTabWidget::currentAboutToBeChanged, this, [this](int index) {
        if (AbstractWindow *leaving = page(index))
            leaving->changeVisibility(false);
    });
    connect(this, &MyTabWidget::currentChanged, this, [this](int index) { activatePage(page(index)); });
}

void PageTabs::insertPage(int index, AbstractWindow *page, int flags)
{
    // A page that is laid out before it is shown should know its size.
    page->resize(window()->size());
    index = insertTab(index, page, tabText(page->title(), textLimit));
    setTabFlags(index, flags);
    setCurrentIndex(index);
    updateBar();
    connect(page, &AbstractWindow::titleChanged, this, [this, page](const QString &caption) {
        updateTab(page);
        if (page == currentWidget())
            emit captionChanged(caption);
    });
}

AbstractWindow *PageTabs::page(int index) const
{
    return qobject_cast<AbstractWindow *>(widget(index));
}

QList<BaseViewWindow *> PageTabs::viewers() const
{
    return pages<BaseViewWindow>();
}

BaseViewWindow *PageTabs::findViewerOf(const QString &path) const
{
    for (BaseViewWindow *viewer : viewers()) {
        if (viewer->currentFilename() == path)
            return viewer;
    }
    return nullptr;
}

void PageTabs::activatePage(AbstractWindow *page)
{
    if (!page)
        return;
    page->changeVisibility(true);
    updateTab(page);
    emit captionChanged(page->tabTitle());
}

void PageTabs::updateTab(AbstractWindow *page)
{
    const int index = indexOf(page);
    if (index < 0 || qobject_cast<BrowserWindow *>(page))
        return;
    setTabIcon(index, iconKind == 0 ? QIcon() : iconKind == 1 ? page->icon() : page->tabIcon());
    setTabText(index, tabText(page->title(), textLimit));
    setTabToolTip(index, plainToolTip(page->currentFilename()));
}

void PageTabs::applyOptions(int maxLength, bool inCharacters, bool closeButtons, int iconKind)
{
    constexpr int limitOfFixedWidth = 99;
    textLimit = inCharacters ? maxLength : limitOfFixedWidth;
    this->iconKind = iconKind;
    setTabsClosable(closeButtons);
    tabBar()->setMaxTabWidth(inCharacters ? -1 : maxLength);
    for (int i = 0; i < count(); ++i)
        updateTab(page(i));
}

void PageTabs::applyStoredOptions()
{
    const AppSettings *settings = AppSettings::instance();
    applyOptions(settings->tabWidthMax, settings->tabMax == 0, settings->tabClose, settings->tabThumb);
    updateBar();
}

void PageTabs::updateBar()
{
    const AppSettings *settings = AppSettings::instance();
    setTabPosition(settings->tabsOnBottom ? Bottom : Top);
    setTabBarAutoHide(ViewSettings::instance()->hideTab1);
    setTabBarVisible(settings->useTabs && !barSuppressed);
}

void PageTabs::setBarSuppressed(bool suppressed)
{
    barSuppressed = suppressed;
    updateBar();
}

QString PageTabs::tabText(const QString &path, int limit)
{
    QString text = fileNameOfPath(path);
    if (text.size() > limit)
        text = text.left(limit) + "...";
    return withoutAccessKey(text);
}

#include "moc_pagetabs.cpp"
