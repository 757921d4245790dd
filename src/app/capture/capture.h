// Takes a picture of the screen after a delay, or at every press of a hot key. One for the whole
// process, a child of the application. GUI thread.
#pragma once

#include <QDeadlineTimer>
#include <QImage>
#include <QObject>
#include <QPointer>

class AreaChooser;

struct CaptureSettings {
    enum Area { Desktop, ActiveWindow, Rectangle, ChosenWindow };
    enum Method { HotKey, Delay };
    enum OpenMethod { ViewMode, DrawMode, SaveToFolder };

    int area = Desktop;
    int screen = 0;     // 0 for all, else counted from 1
    quint64 window = 0; // as platform::topLevelWindows() knows it
    int method = HotKey;
    int delay = 0; // seconds
    QString hotKey;
    bool hideWindow = false;
    bool withCursor = false;
    bool toClipboard = false;
    bool playSound = false;
    int openMethod = ViewMode;
    QString outputFolder;
    QString outputFormat; // a short name, such as "png"
};

class Capture : public QObject {
    Q_OBJECT

public:
    static Capture *instance();

    // Ends the earlier order and lets its receivers go, so connect afterwards. The window may be null.
    // False, with nothing armed, when somebody else holds the hot key.
    bool arm(QWidget *mainWindow, const CaptureSettings &wanted);
    void disarm();

    // For the user, when there is no picture.
    static QString failureText();

public slots:
    void makeCapture();

signals:
    // The image is null when the capture was cancelled or has failed.
    void captureFinished(const QImage &image, const CaptureSettings &settings);
    // Follows captureFinished(), but not when the user has cancelled.
    void captureFailed(const QString &reason);

private:
    using QObject::QObject;

    void onDelayOver();
    void onKeyRefused();
    void grab(const QRect &area);
    void grabDesktop(const std::function<void(const QImage &desktop)> &take);
    void letUserChoose(const QImage &frozen);
    void finish(const QImage &image, const QString &reason = failureText());

    CaptureSettings settings;
    QPointer<QWidget> mainWindow;
    QPointer<AreaChooser> chooser;
    QObject *trigger = nullptr;
    QDeadlineTimer hiding;      // of the main window
    QPointer<QObject> question; // to the desktop, which may ask the user
};
