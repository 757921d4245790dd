/*
 * Shows a map that a separately loaded module creates, and steers it by calling methods by name on
 * the root object the module hands back. The provider is set once in the constructor, before a
 * position can arrive. The derived view feeds it the position read from the pane's metadata.
 */
#include "views/info/gpsmapwidget.h"

#include "core/appsettings.h"
#include "metadata/xmp/xmppackets.h"
#include "modules/entrypoint.h"
#include "modules/mapview.h"
#include "views/info/previewinfo.h"

#include <cmath>

GPSMapWidget::GPSMapWidget(QWidget *parent)
    : QWidget(parent)
{
    const QSettings &settings = AppSettings::instance()->settings();
    const auto create = moduleEntryPoint<decltype(createMapView)>("mapview", "createMapView");
    // Without the module the widget stays empty, and page stays null, which turns setCoord() into
    // a no-op.
    if (!create)
        return;
    QObject *root = nullptr;
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(create(this, settings.value("General/gpsApiKey").toString(), &root));

    page = root;
    // Functions written in QML take their arguments as QVariant, so the values are passed in that
    // type for the call to match.
    const QVariant provider = settings.value("General/gpsProvider", "googlemaps").toString();
    if (page)
        QMetaObject::invokeMethod(page, "initializeProvider", Q_ARG(QVariant, provider));
}

void GPSMapWidget::setCoord(double latitude, double longitude)
{
    if (page)
        QMetaObject::invokeMethod(page, "setCoord", Q_ARG(QVariant, latitude), Q_ARG(QVariant, longitude));
}

static bool readPosition(const PreviewInfo &host, double &latitude, double &longitude)
{
    // The values are looked at only after a successful read, since the callers leave them
    // uninitialised. NaN or infinity counts as no position.
    return readPosition(host.currentMetadata(true), latitude, longitude) && std::isfinite(latitude)
        && std::isfinite(longitude);
}

bool InfoGPSMapView::hasPosition(const PreviewInfo &host)
{
    double latitude, longitude;
    return readPosition(host, latitude, longitude);
}

bool InfoGPSMapView::showPosition(const PreviewInfo &host)
{
    double latitude, longitude;
    // On failure the marker stays where it was, and the caller learns from the result that it is
    // out of date.
    if (!readPosition(host, latitude, longitude))
        return false;
    setCoord(latitude, longitude);
    return true;
}

#include "moc_gpsmapwidget.cpp"
