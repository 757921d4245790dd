// An interactive map with one marker. Making one starts Qt Quick, so wait until it is to be seen. GUI thread.
#pragma once

#include <QPointer>
#include <QWidget>

class PreviewInfo;

class GPSMapWidget : public QWidget {
    Q_OBJECT

public:
    explicit GPSMapWidget(QWidget *parent = nullptr);

    // In degrees; south and west are negative.
    void setCoord(double latitude, double longitude);

private:
    QPointer<QObject> page; // null when the QML modules are missing
};

// The pane's "Map" page: where the current file was taken, by its EXIF data or else its XMP packet.
class InfoGPSMapView : public GPSMapWidget {
    Q_OBJECT

public:
    using GPSMapWidget::GPSMapWidget;

    static bool hasPosition(const PreviewInfo &host);
    bool showPosition(const PreviewInfo &host);
};
