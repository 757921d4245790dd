/*
 * Carries out commands that browser and viewer pages request by signal. PageManager announces each
 * new page, the creation handlers connect that page's signals, and the command handlers then open
 * new bitmaps through PageManager or walk the tabs to save them. Several handlers consist of
 * NOT_BUILT alone.
 */
#include "app/main/toolcommands.h"

#include "app/main/dlgnew.h"
#include "app/main/pagemanager.h"
#include "app/main/pagetabs.h"
#include "browser/window/browserwindow.h"
#include "platform/notbuilt.h"
#include "viewer/window/baseviewwindow.h"

#include <QClipboard>

ToolCommands::ToolCommands(QWidget *window, PageTabs *tabs, PageManager *pages)
    : QObject(window)
    , window(window)
    , tabs(tabs)
    , pages(pages)
{
    // Only pages announced after this point get connected, so this object must exist before the
    // first page is created.
    connect(pages, &PageManager::browserCreated, this, &ToolCommands::onBrowserCreated);
    connect(pages, &PageManager::viewerCreated, this, &ToolCommands::onViewerCreated);
}

// Works for a class that has these six signals; one added here must exist in both page classes, or
// the template no longer compiles.
template <class Page>
void ToolCommands::connectPage(Page *page)
{
    connect(page, &Page::importRequested, this, &ToolCommands::onImport);
    connect(page, &Page::newImageRequested, this, &ToolCommands::onNewImage);
    connect(page, &Page::captureRequested, this, &ToolCommands::onCapture);
    connect(page, &Page::selectSourceRequested, this, &ToolCommands::onSelectSource);
    connect(page, &Page::scanRequested, this, &ToolCommands::onScan);
    connect(page, &Page::scanIntoRequested, this, &ToolCommands::onScanInto);
}

void ToolCommands::onBrowserCreated(BrowserWindow *browser)
{
    connectPage(browser);
    // Queued, so onCompare() runs from the event loop after the browser's emitting code has
    // returned.
    connect(browser, &BrowserWindow::openCompareTab, this, &ToolCommands::onCompare, Qt::QueuedConnection);
    connect(browser, &BrowserWindow::openConvertTab, this, &ToolCommands::onConvert);
}

void ToolCommands::onViewerCreated(AbstractViewWindow *viewer)
{
    connectPage(viewer);
    connect(viewer, &AbstractViewWindow::saveAllRequested, this, &ToolCommands::onSaveAll);
}

void ToolCommands::onImport()
{
    const Bitmap bitmap = Bitmap::fromImage(QGuiApplication::clipboard()->image());
    // The counter moves only when a bitmap is opened, so a failed attempt leaves no gap between
    // "Clipboard 1" and "Clipboard 2".
    if (!bitmap.isNull())
        pages->openBitmap(tr("Clipboard %1").arg(++clipboardCount), bitmap);
}

void ToolCommands::onNewImage()
{
    const std::optional<NewImageParams> params = askForNewImage(window);
    // No value, or an empty size such as 0x600, ends the command before a bitmap is made.
    if (!params || params->size.isEmpty())
        return;
    const Bitmap bitmap(params->size.width(), params->size.height(), params->type, params->dpi, params->background);
    if (!bitmap.isNull())
        pages->openBitmap(tr("Image %1").arg(++newImageCount), bitmap);
}

void ToolCommands::onSaveAll()
{
    // Saving may ask questions, so the tabs are looked at anew each time.
    for (int i = 0; i < tabs->count(); ++i) {
        if (auto *viewer = qobject_cast<AbstractViewWindow *>(tabs->widget(i))) {
            // The tab comes to the front before saving, so that a question refers to the picture
            // in view.
            tabs->setCurrentIndex(i);
            if (viewer->isModified())
                viewer->save();
        }
    }
}

void ToolCommands::onCapture()
{
    NOT_BUILT("capturing the screen");
}

void ToolCommands::onSelectSource()
{
    NOT_BUILT("choosing a scanner");
}

void ToolCommands::onScan()
{
    NOT_BUILT("scanning");
}

void ToolCommands::onScanInto()
{
    NOT_BUILT("scanning into files");
}

void ToolCommands::onCompare()
{
    NOT_BUILT("comparing pictures");
}

void ToolCommands::onConvert()
{
    NOT_BUILT("batch conversion");
}

#include "moc_toolcommands.cpp"
