#include "tools/share/addoncatalogue.h"

#include "disk/archive/archivereader.h"
#include "platform/process.h"

#include <QCryptographicHash>
#include <QDir>
#include <QHostAddress>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

static const char recordName[] = "install.txt";

static AddOnEntry parseEntry(const QJsonObject &object, bool isPlugIn)
{
    AddOnEntry entry;
    entry.isPlugIn = isPlugIn;
    // Name and version become lines of the record.
    entry.name = object["name"].toString().simplified();
    entry.version = object["version"].toString().simplified();
    entry.description = object["description"].toString();
    for (const QJsonValue &value : object["package"].toArray()) {
        const QJsonObject package = value.toObject();
        if (package["platform"].toString() != platform::systemName().toLower())
            continue;
        entry.package = QUrl(package["url"].toString());
        entry.sha256 = package["sha256"].toString().toLatin1().toLower();
    }
    return entry;
}

QVector<AddOnEntry> parseCatalogue(const QByteArray &json)
{
    QVector<AddOnEntry> entries;
    const QJsonObject catalogue = QJsonDocument::fromJson(json).object();
    for (const bool isPlugIn : { false, true }) {
        for (const QJsonValue &value : catalogue[QLatin1String(isPlugIn ? "plugins" : "addons")].toArray()) {
            const AddOnEntry entry = parseEntry(value.toObject(), isPlugIn);
            if (!entry.name.isEmpty())
                entries.append(entry);
        }
    }
    return entries;
}

bool isTrustedAddress(const QUrl &url)
{
    const bool isLocal = url.host() == "localhost" || QHostAddress(url.host()).isLoopback();
    return url.scheme() == "https" || (url.scheme() == "http" && isLocal);
}

QStringList readInstalledNames(const QString &folder)
{
    QStringList names;
    QFile record(folder + recordName);
    if (record.open(QIODevice::ReadOnly | QIODevice::Text)) {
        for (const QString &line : QString::fromUtf8(record.readAll()).split('\n', Qt::SkipEmptyParts)) {
            if (!line.startsWith('\t'))
                names.append(line);
        }
    }
    return names;
}

static bool leadsOutside(const QString &path)
{
    return path.startsWith('/') || path.split('/').contains("..");
}

// All names are looked at before the first file is written. Empty when the package is refused.
static QStringList packagedFiles(const QString &archive)
{
    QStringList files;
    ArchiveReader reader(archive);
    for (ArchiveEntryIterator entry = reader.begin(); !entry.atEnd(); reader.nextEntry(entry)) {
        if (leadsOutside(reader.currentPath(entry)))
            return {};
        files.append(reader.currentEntry(entry).path);
    }
    return reader.isDamaged() ? QStringList() : files;
}

static bool extractPackage(const QString &archive, const QString &folder)
{
    ArchiveReader reader(archive);
    for (ArchiveEntryIterator entry = reader.begin(); !entry.atEnd(); reader.nextEntry(entry)) {
        if (reader.currentPath(entry) != recordName && reader.extractToFile(entry, folder).isEmpty())
            return false;
    }
    return !reader.isDamaged();
}

QString installPackage(const AddOnEntry &entry, const QString &archive, const QString &folder)
{
    if (!isArchiveSupportAvailable())
        return "Install error.";
    QFile package(archive);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    if (!entry.sha256.isEmpty()
        && (!package.open(QIODevice::ReadOnly) || !hash.addData(&package) || hash.result().toHex() != entry.sha256))
        return "The package is not the one that was announced.";
    QStringList files = packagedFiles(archive);
    if (files.isEmpty() || !QDir().mkpath(folder) || !extractPackage(archive, folder))
        return "Extracting error.";

    files.removeAll(recordName);
    QFile record(folder + recordName);
    if (record.open(QIODevice::Append | QIODevice::Text))
        record.write((QStringList{ entry.name, entry.version } + files).join("\n\t").toUtf8() + '\n');
    return QString();
}
