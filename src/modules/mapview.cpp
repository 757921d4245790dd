#include "modules/mapview.h"

#include <QQmlContext>
#include <QQuickItem>
#include <QQuickWidget>

QWidget *createMapView(QWidget *parent, const QString &apiKey, QObject **page)
{
    // The program's windows have no OpenGL, and a few tiles need none.
    QQuickWindow::setSceneGraphBackend("software");
    auto *view = new QQuickWidget(parent);
    view->setResizeMode(QQuickWidget::SizeRootObjectToView);
    view->rootContext()->setContextProperty("gpsApiKey", apiKey);
    view->setSource(QUrl("qrc:/lumora/Resources/map.qml"));
    *page = view->rootObject();
    return view;
}
