// The unattended capture that "-capture=" asks for. It needs no window. GUI thread.
#pragma once

#include <QObject>

struct CaptureSettings;
struct CommandLine;

// Replaces the first run of "#" in the name by the first number that is free; a name without "#" gets
// a number only when it is taken. False when no number is left.
bool uniqueCaptureFileName(QString &path);

class CaptureToFile : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    void start(const CommandLine &commandLine);

signals:
    // Once for each start. Why it failed has been written to standard error.
    void finished(bool saved);

private:
    void onCaptureFinished2(const QImage &image, const CaptureSettings &settings);

    QString outputFile;
};
