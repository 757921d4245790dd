// Chooses a scanner and how it scans, and scans. It remembers the choice. GUI thread.
#pragma once

#include "platform/scanner.h"

#include <QWidget>

#include <functional>
#include <memory>

class Bitmap;
class MyBitmapView;
class QComboBox;
class QPushButton;

class ScanPanel : public QWidget {
    Q_OBJECT

public:
    explicit ScanPanel(QWidget *parent = nullptr);

    // Lets the user know when there is none.
    static QVector<platform::ScannerInfo> findScanners(QWidget *parent);
    // Makes a device the one that the next panel begins with.
    static void rememberDevice(const QString &device);
    static QString rememberedDevice();

    void setScanners(const QVector<platform::ScannerInfo> &scanners);
    // The sheet on the glass, or all that lie in the feeder. Answers the number of pages.
    int scan(const std::function<void(const Bitmap &page)> &take);

private:
    void onDevice();
    void onSource();
    void onPreview();
    void fillChoices();
    QRectF chosenArea() const;
    bool prepare(int dpi, const QRectF &area);
    void store() const;
    bool work(const QString &text, const std::function<void(platform::Scanner &)> &step);
    void showError();

    QComboBox *device, *source, *mode, *resolution;
    QPushButton *previewButton;
    MyBitmapView *preview; // shown when there is one
    const std::shared_ptr<platform::Scanner> scanner;
};
