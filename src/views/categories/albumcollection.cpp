#include "views/categories/albumcollection.h"

#include "platform/wholefile.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

static const QLatin1String rootElement("arbitrary_collection");
static const QLatin1String uriPrefix("bridge:fs:");

bool writeAlbumCollection(const QString &path, const QStringList &files)
{
    platform::WholeFile file(path, platform::WriteAs::thisFile(path));
    if (!file.open(QIODevice::WriteOnly))
        return false;
    QXmlStreamWriter xml(&file);
    xml.writeStartDocument();
    xml.writeStartElement(rootElement);
    xml.writeAttribute("version", "1");
    xml.setAutoFormatting(true);
    for (const QString &entry : files) {
        xml.writeEmptyElement("file");
        xml.writeAttribute("uri", uriPrefix + QUrl::fromLocalFile(entry).toString(QUrl::FullyEncoded));
    }
    xml.writeEndDocument();
    return !xml.hasError() && file.commit();
}

static QString pathOfUri(QString uri)
{
    if (uri.startsWith(uriPrefix))
        uri.remove(0, uriPrefix.size());
    QString path = QUrl(uri, QUrl::TolerantMode).toLocalFile();
    // Anywhere but behind a drive letter or a server's name, a backslash is part of a name.
    static const QRegularExpression foreignPath(R"(^/?([A-Za-z]:|\\\\))");
    return path.contains(foreignPath) ? path.replace('\\', '/') : path;
}

QStringList readAlbumCollection(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QXmlStreamReader xml(&file);
    QStringList files;
    bool inCollection = false;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        inCollection |= xml.name() == rootElement;
        if (inCollection && xml.name() == "file")
            files.append(pathOfUri(xml.attributes().value("uri").toString()));
    }
    files.removeAll({});
    return files;
}
