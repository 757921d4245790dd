// The commands that pages offer but that belong to none of them. A child of the main window.
#pragma once

#include <QObject>

class AbstractViewWindow;
class BrowserWindow;
class PageManager;
class PageTabs;

class ToolCommands : public QObject {
    Q_OBJECT

public:
    ToolCommands(QWidget *window, PageTabs *tabs, PageManager *pages);

    void onImport();
    void onNewImage();
    void onSaveAll();
    void onCapture();
    void onSelectSource();
    void onScan();
    void onScanInto();
    void onCompare();
    void onConvert();

private:
    template <class Page>
    void connectPage(Page *page);
    void onBrowserCreated(BrowserWindow *browser);
    void onViewerCreated(AbstractViewWindow *viewer);

    QWidget *const window;
    PageTabs *const tabs;
    PageManager *const pages;
    int clipboardCount = 0, newImageCount = 0;
};
