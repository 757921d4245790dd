// The commands that pages offer but that belong to none of them. A child of the main window.
#pragma once

#include <QObject>

class AbstractViewWindow;
struct CaptureSettings;
class Bitmap;
class BrowserWindow;
class ItemSelection;
class PageManager;
class PageTabs;
class TwainEx;

class ToolCommands : public QObject {
    Q_OBJECT

public:
    ToolCommands(QWidget *window, PageTabs *tabs, PageManager *pages);

    void onImport();
    void onNewImage();
    void onSaveAll();
    void onCapture();
    // False when the hot key can't be had.
    bool startCapture(const CaptureSettings &settings);
    void onWebCapture();
    void onSelectSource();
    void onScan();
    void onScanInto();
    void onScanDone(const Bitmap &bitmap);
    void onCompare();
    void onConvert(const ItemSelection &selection);

private:
    template <class Page>
    void connectPage(Page *page);
    void onBrowserCreated(BrowserWindow *browser);
    void onViewerCreated(AbstractViewWindow *viewer);
    void onCaptureFinished(const QImage &image, const CaptureSettings &settings);
    TwainEx *scanner();
    QString saveCaptureToFolder(const Bitmap &bitmap, const CaptureSettings &settings);

    QWidget *const window;
    PageTabs *const tabs;
    PageManager *const pages;
    TwainEx *twain = nullptr;
    int clipboardCount = 0, newImageCount = 0;
};
