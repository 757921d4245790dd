// Paper scanners, through the system's drivers, which are loaded by the first call. Everything here may take
// seconds, so it is for a worker; only one thread at a time may use it.
#pragma once

#include <QImage>
#include <QRectF>
#include <QStringList>
#include <QVector>

#include <functional>

namespace platform {

struct ScannerInfo {
    QString device; // the name to open it by
    QString maker;
    QString model;
};

QVector<ScannerInfo> scanners();

class Scanner {
public:
    Scanner() = default;
    ~Scanner();
    Q_DISABLE_COPY(Scanner)

    bool open(const QString &device);
    void close();
    bool isOpen() const { return handle; }

    // Empty where the device leaves no choice. A new source may change the others.
    QStringList sources() const;
    QStringList modes() const;
    QVector<int> resolutions() const;
    bool setSource(const QString &source);
    bool setMode(const QString &mode);
    bool setResolution(int dpi);
    // What the next pages hold, as a part of the whole glass, which is (0, 0, 1, 1).
    void setArea(const QRectF &part) { area = part; }

    // A feeder is read page after page, until it is empty.
    bool hasFeeder() const;

    // The next page. Null when the feeder is empty, when goOn() answered false, and
    // on a failure; only then there is an error().
    QImage scan(const std::function<bool(int percent)> &goOn);
    QString error() const { return errorText; }

private:
    bool fail(int status);
    void selectArea(const QRectF &part);

    void *handle = nullptr;
    QRectF area{ 0, 0, 1, 1 };
    QString errorText;
};

} // namespace platform
