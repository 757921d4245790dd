// Shows where photos were taken: in a map service on the web, or in the desktop's viewer of KML
// files. For the browser and the viewer. GUI thread.
#pragma once

#include <QList>
#include <QUrl>
#include <QVector>

class ItemData;

struct MapPlace {
    QString name;
    double latitude = 0, longitude = 0, altitude = 0;
};

// service: "googlemap", "openstreet", "geohack" or empty (GeoHack), else an address with %1 for
// the latitude, %2 for the longitude and %3 for the language.
QUrl mapLink(double latitude, double longitude, const QString &service);
void openMapLink(const ItemData *item, const QString &service);

bool hasKmlViewer();
// Places without a position are left out.
QByteArray kmlDocument(const QVector<MapPlace> &places);
void exportToGoogleEarth(const QList<ItemData *> &items);
