// Takes a picture of the screen after a delay, or at every press of a hot key. One for the whole
// process, a child of the application. GUI thread.
#pragma once

#include <QImage>
#include <QObject>

struct CaptureSettings {
    enum Area { Desktop, ActiveWindow, Rectangle, ChosenWindow };
    enum Method { HotKey, Delay };
    enum OpenMethod { ViewMode, DrawMode, SaveToFolder };

    Area area = Desktop;
    int screen = 0;
    Method method = HotKey;
    int delay = 0; // seconds
    QString hotKey;
    bool hideWindow = false;
    OpenMethod openMethod = ViewMode;
    QString outputFolder;
    QString outputFormat; // a short name, such as "png"
};

class Capture : public QObject {
    Q_OBJECT

public:
    static Capture *instance();

    // Ends the earlier order and lets its receivers go, so connect afterwards. The window may be null.
    void arm(QWidget *mainWindow, const CaptureSettings &wanted);

public slots:
    void makeCapture();

signals:
    // The image is null when the capture was cancelled or has failed.
    void captureFinished(const QImage &image, const CaptureSettings &settings);

private:
    using QObject::QObject;

    CaptureSettings settings;
    QObject *trigger = nullptr;
};
