/*
 * Shows a picture's GPS position on a QML map hosted in a QQuickWidget. The constructor loads the
 * page and picks the provider; showPosition() later reads the position from PreviewInfo and hands
 * it to the page by calling its function by name. hasPosition() does the same reading without
 * touching the map.
 */
#include "browser/info/gpsmapwidget.h"

#include "app/core/appsettings.h"
#include "browser/info/previewinfo.h"
#include "image/zovfrontend.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QQmlContext>
#include <QQuickItem>
#include <QQuickWidget>

#include <cmath>

GPSMapWidget::GPSMapWidget(QWidget *parent) : QWidget(parent)
{
    const QSettings &settings = AppSettings::instance()->settings();
    auto *quick = new QQuickWidget(this);
    quick->setResizeMode(QQuickWidget::SizeRootObjectToView);
    // Set before setSource(), because the page may use the property while it loads.
    quick->rootContext()->setContextProperty("gpsApiKey", settings.value("General/gpsApiKey").toString());
    quick->setSource(QUrl("qrc:/lumora/Resources/map.qml"));
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(quick);

    // Null when the QML could not be loaded; the calls into the page are then skipped.
    page = quick->rootObject();
    const QVariant provider = settings.value("General/gpsProvider", "googlemaps").toString();
    if (page)
        QMetaObject::invokeMethod(page, "initializeProvider", Q_ARG(QVariant, provider));
}

void GPSMapWidget::setCoord(double latitude, double longitude)
{
    if (page)
        QMetaObject::invokeMethod(page, "setCoord", Q_ARG(QVariant, latitude), Q_ARG(QVariant, longitude));
}

// EXIF goes first; XMP is parsed only when EXIF gives no position and the blocks mention the tag.
// A NaN or infinite coordinate counts as no position, and the outputs may be used only after true.
static bool readPosition(const PreviewInfo &host, double &latitude, double &longitude)
{
    const ZOV_METADATA_BLOCK *blocks = host.currentMetadata(true);
    const bool found = zovExifGetGpsPosition(blocks, &latitude, &longitude)
        || (ZOV::xmpMentions(blocks, "GPSLatitude") && XmpMetadata(blocks).gpsPosition(latitude, longitude));
    return found && std::isfinite(latitude) && std::isfinite(longitude);
}

bool InfoGPSMapView::hasPosition(const PreviewInfo &host)
{
    double latitude, longitude;
    return readPosition(host, latitude, longitude);
}

bool InfoGPSMapView::showPosition(const PreviewInfo &host)
{
    double latitude, longitude;
    if (!readPosition(host, latitude, longitude))
        return false;
    setCoord(latitude, longitude);
    return true;
}

#include "moc_gpsmapwidget.cpp"
