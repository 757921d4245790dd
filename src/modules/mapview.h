// What the module "mapview" exports: the map page in a Qt Quick widget.
#pragma once

#include <QWidget>

// `page` receives the root object of map.qml, or null when a QML module is missing.
extern "C" Q_DECL_EXPORT QWidget *createMapView(QWidget *parent, const QString &apiKey, QObject **page);
