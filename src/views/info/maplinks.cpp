/*
 * Turns GPS positions into something another program can show: a web address for one item, or a
 * KML file for several. mapLink fills the latitude, longitude and language into the address of a
 * named service or of the user's own. exportToGoogleEarth gathers the places, has kmlDocument
 * write them as XML and opens the result from the temporary folder.
 */
#include "views/info/maplinks.h"

#include "items/model/itemdata.h"
#include "platform/shell.h"

#include <QDesktopServices>

static QString degrees(double value)
{
    // Fixed notation with a dot in any locale and no exponent, as addresses and KML need it:
    // 0.00001 becomes "0.000010".
    return QString::number(value, 'f', 6);
}

static QString addressTemplate(const QString &service)
{
    if (service == "googlemap")
        return "https://maps.google.com/?q=%1,%2&spn=0.05,0.05&t=h&om=1&hl=%3";
    if (service == "openstreet")
        return "https://www.openstreetmap.org/?mlat=%1&mlon=%2";
    if (service == "geohack" || service.isEmpty())
        return "https://geohack.toolforge.org/geohack/geohack.php?language=%3&params=%1_N_%2_E_";
    // Any other text is itself taken as the address template.
    return service;
}

QUrl mapLink(double latitude, double longitude, const QString &service)
{
    // Not QString::arg, which would take the "%20" of a user's address for a placeholder.
    static const QRegularExpression placeholder("%([123])(?![0-9A-F])");
    const QString values[] = { degrees(latitude), degrees(longitude), "en" };
    QString address = addressTemplate(service);
    // Each round searches the changed address from the start. That ends because the inserted
    // values contain no percent sign. The pattern admits 1 to 3, which become the indexes 0 to 2.
    for (auto match = placeholder.match(address); match.hasMatch(); match = placeholder.match(address))
        address.replace(match.capturedStart(), 2, values[match.captured(1).toInt() - 1]);
    return QUrl(address, QUrl::TolerantMode);
}

void openMapLink(const ItemData *item, const QString &service)
{
    if (item)
        QDesktopServices::openUrl(mapLink(item->gpsLatitude(), item->gpsLongitude(), service));
}

bool hasKmlViewer()
{
    return platform::hasHandlerFor("application/vnd.google-earth.kml+xml");
}

static QString placemark(const MapPlace &place)
{
    // KML wants the longitude before the latitude. The texts go in with a single arg call, so a
    // "%2" in a file name isn't taken for a placeholder, and the name is escaped because it stands
    // inside XML.
    return QString("\t<name>Export from Vistoria</name>"
                   "  <open>1</open>"
                   "  <Placemark>"
                   "  <name>%1</name>"
                   "\t<visibility>1</visibility>"
                   "\t<Style>\t\t<IconStyle>\t\t</IconStyle>\t</Style>"
                   "\t<Point>"
                   "\t\t<extrude>1</extrude>"
                   "\t\t<altitudeMode>relativeToGround</altitudeMode>"
                   "\t\t<coordinates>%2,%3,%4</coordinates>"
                   "\t</Point>"
                   "</Placemark>")
        .arg(place.name.toHtmlEscaped(), degrees(place.longitude), degrees(place.latitude), degrees(place.altitude));
}

QByteArray kmlDocument(const QVector<MapPlace> &places)
{
    constexpr double noPosition = 0.000001;
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"
                   "<kml xmlns=\"http://earth.google.com/kml/2.0\">"
                   "\t<Folder>";
    for (const MapPlace &place : places) {
        // Both coordinates must be at least this far from zero; otherwise the place counts as
        // having no position and is left out.
        if (qAbs(place.latitude) >= noPosition && qAbs(place.longitude) >= noPosition)
            text += placemark(place);
    }
    return (text + "</Folder></kml>").toUtf8();
}

void exportToGoogleEarth(const QList<ItemData *> &items)
{
    if (items.isEmpty() || !hasKmlViewer())
        return;
    QVector<MapPlace> places;
    for (const ItemData *item : items)
        places.append({ item->fileName(), item->gpsLatitude(), item->gpsLongitude(), item->gpsAltitude() });
    const QByteArray document = kmlDocument(places);

    // The folder is everybody's, so whatever stands under this name is never written through.
    QFile file(QDir::tempPath() + "/lumora_tmp_earth.kml");
    file.remove();
    // NewOnly makes the opening fail if something has taken the name since the removal. The
    // permissions are narrowed before any position is written.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly)
        || !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner))
        return;
    // The file is still open here, so it has to be flushed before the viewer reads it. After a
    // short write nothing is opened. The file stays behind for the viewer until the next export
    // removes it.
    if (file.write(document) == document.size() && file.flush())
        QDesktopServices::openUrl(QUrl::fromLocalFile(file.fileName()));
}
