#include "app/toolcommands.h"

#include "app/capture/capture.h"
#include "app/capture/capturetofile.h"
#include "app/capture/dlgcapture.h"
#include "app/convertwindow.h"
#include "app/dlgnew.h"
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/model/itemselection.h"
#include "items/model/itemselectionmodel.h"
#include "items/templates/templateengine.h"
#include "platform/session.h"
#include "platform/webpage.h"
#include "tools/acquire/dlgacquireinto.h"
#include "tools/acquire/twainex.h"
#include "tools/compare/comparewindow.h"
#include "tools/convert/window/dlgconvert.h"
#include "tools/create/dlgwebcapture.h"
#include "viewer/baseviewwindow.h"
#include "views/filelist/mythumbview.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QClipboard>

ToolCommands::ToolCommands(QWidget *window, PageTabs *tabs, PageManager *pages)
    : QObject(window)
    , window(window)
    , tabs(tabs)
    , pages(pages)
{
    connect(pages, &PageManager::browserCreated, this, &ToolCommands::onBrowserCreated);
    connect(pages, &PageManager::viewerCreated, this, &ToolCommands::onViewerCreated);
}

template <class Page>
void ToolCommands::connectPage(Page *page)
{
    connect(page, &Page::importRequested, this, &ToolCommands::onImport);
    connect(page, &Page::newImageRequested, this, &ToolCommands::onNewImage);
    connect(page, &Page::captureRequested, this, &ToolCommands::onCapture);
    connect(page, &Page::webCaptureRequested, this, &ToolCommands::onWebCapture);
    connect(page, &Page::selectSourceRequested, this, &ToolCommands::onSelectSource);
    connect(page, &Page::scanRequested, this, &ToolCommands::onScan);
    connect(page, &Page::scanIntoRequested, this, &ToolCommands::onScanInto);
}

void ToolCommands::onBrowserCreated(BrowserWindow *browser)
{
    connectPage(browser);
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
    if (!bitmap.isNull())
        pages->openBitmap(tr("Clipboard %1").arg(++clipboardCount), bitmap);
}

void ToolCommands::onNewImage()
{
    const std::optional<NewImageParams> params = askForNewImage(window);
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
            tabs->setCurrentIndex(i);
            viewer->onSaveIfNeeded();
        }
    }
}

void ToolCommands::onCapture()
{
    // A hot key of before would go on taking pictures when the user cancels.
    Capture::instance()->disarm();
    CaptureSettings settings;
    while (DlgCapture::exec(window, settings) && !startCapture(settings))
        showMessage(window, tr("Capture"),
            tr("The key \"%1\" is taken by another program.")
                .arg(QKeySequence(settings.hotKey).toString(QKeySequence::NativeText)));
}

bool ToolCommands::startCapture(const CaptureSettings &settings)
{
    if (!Capture::instance()->arm(window, settings))
        return false;
    connect(Capture::instance(), &Capture::captureFinished, this, &ToolCommands::onCaptureFinished);
    connect(Capture::instance(), &Capture::captureFailed, this,
        [this](const QString &reason) { showNotice(window, tr("Capture"), reason); });
    return true;
}

void ToolCommands::onCaptureFinished(const QImage &image, const CaptureSettings &settings)
{
    // With a hot key the user is at work in another program and may want more pictures.
    if (settings.method != CaptureSettings::HotKey) {
        window->show();
        platform::bringToForeground(window);
    }
    const Bitmap bitmap = Bitmap::fromImage(image);
    if (bitmap.isNull())
        return;
    QString failure;
    if (settings.openMethod == CaptureSettings::SaveToFolder) {
        failure = saveCaptureToFolder(bitmap, settings);
        if (failure.isEmpty())
            return;
    }

    pages->openBitmap(expandNameTemplate(AppSettings::instance()->screenshotNameTemplate), bitmap);
    auto *viewer = qobject_cast<AbstractViewWindow *>(tabs->currentWidget());
    if (viewer && settings.openMethod == CaptureSettings::DrawMode)
        QMetaObject::invokeMethod(viewer, "onDraw", Qt::QueuedConnection);
    if (!failure.isEmpty())
        showMessage(window, tr("Capture"), failure);
}

// Answers what went wrong, or nothing.
QString ToolCommands::saveCaptureToFolder(const Bitmap &bitmap, const CaptureSettings &settings)
{
    const int format = zovGetFormatIndexByName(qPrintable(settings.outputFormat));
    const QString extension = format < 0 ? settings.outputFormat : zovGetFormatDefaultExtension(format);
    const QString stem = QDir(settings.outputFolder).filePath(QDateTime::currentDateTime().toString("yyyyMMdd_hhmmss"));
    QString path;
    const auto freeName = [&] {
        path = stem + '.' + extension;
        if (QFile::exists(path))
            path = stem + "_#." + extension;
        return format >= 0 && uniqueCaptureFileName(path) ? path : QString();
    };
    const int status = ZOV::saveUnderFreeName(freeName, [&](const QString &name) {
        return ZOV::saveWithSettings(
            name, platform::WriteAs::newFile(), bitmap.zovBitmap(), format, LoadOptions::instance()->saveSettings);
    });
    return status ? tr("The capture could not be saved as \"%1\".").arg(path) : QString();
}

void ToolCommands::onWebCapture()
{
    QString address;
    int width = 0;
    if (!runWebCaptureDialog(window, address, width))
        return;
    QImage page;
    const QPointer<ToolCommands> alive = this;
    const bool finished = runLongReading(tr("Capturing the web page..."),
        [&](LongWork &work) { page = platform::drawWebPage(QUrl::fromUserInput(address), width, work.stop); });
    if (!alive || !finished)
        return;
    const Bitmap bitmap = Bitmap::fromImage(page);
    if (bitmap.isNull())
        showMessage(window, tr("Web capture"), tr("The web page could not be captured."));
    else
        pages->openBitmap(expandNameTemplate(AppSettings::instance()->webNameTemplate), bitmap);
}

TwainEx *ToolCommands::scanner()
{
    if (!twain) {
        twain = new TwainEx(this, window);
        connect(twain, &TwainEx::scanDone, this, &ToolCommands::onScanDone);
    }
    return twain;
}

void ToolCommands::onSelectSource()
{
    scanner()->selectSource();
}

void ToolCommands::onScan()
{
    scanner()->scan();
}

void ToolCommands::onScanInto()
{
    const QPointer<DlgAcquireInto> dialog = new DlgAcquireInto(window);
    dialog->exec();
    delete dialog;
}

void ToolCommands::onScanDone(const Bitmap &bitmap)
{
    if (!bitmap.isNull())
        pages->openBitmap(expandNameTemplate(AppSettings::instance()->scanNameTemplate), bitmap);
}

void ToolCommands::onCompare()
{
    BrowserWindow *browser = pages->browser();
    if (!browser)
        return;
    auto *page = new CompareWindow(window);
    connect(page, &CompareWindow::openRequested, pages, &PageManager::open, Qt::QueuedConnection);
    pages->addToolPage(page);
    page->setModel(browser->thumbView()->model(), browser->thumbView()->selectionModel());
}

void ToolCommands::onConvert(const ItemSelection &selection)
{
    const QStringList files = selection.localFilePaths();
    ConvertWindow *page = tabs->pages<ConvertWindow>().value(0);
    if (page) {
        tabs->setCurrentWidget(page);
    } else {
        page = new ConvertWindow(window);
        connect(
            page->converter(), &DlgConvert::browseRequested, pages,
            [this](const QString &folder) { pages->browse(folder); }, Qt::QueuedConnection);
        pages->addToolPage(page);
    }
    page->converter()->addFiles(files);
}

#include "moc_toolcommands.cpp"
