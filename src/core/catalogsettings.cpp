#include "core/catalogsettings.h"

#include "core/mythumbsettings.h"
#include "platform/lastslash.h"
#include "platform/volumes.h"

#include <QReadWriteLock>
#include <QSettings>

struct CatalogBasePath::Shared {
    QReadWriteLock lock;
    QString path;
};

CatalogBasePath::CatalogBasePath()
    : shared(std::make_shared<Shared>())
{
}

CatalogBasePath &CatalogBasePath::operator=(const QString &path)
{
    const QWriteLocker lock(&shared->lock);
    shared->path = path;
    return *this;
}

CatalogBasePath::operator QString() const
{
    const QReadLocker lock(&shared->lock);
    return shared->path;
}

CatalogSettings &catalogSettings()
{
    return MyThumbSettings::instance()->catalog;
}

void CatalogSettings::load(QSettings *settings)
{
    const CatalogSettings defaults;
    settings->beginGroup("DB");
    useCatalog = settings->value("useCatalog", defaults.useCatalog).toBool();
    thumbInDB = settings->value("thumbInDB", defaults.thumbInDB).toBool();
    cacheComp = settings->value("cacheComp", defaults.cacheComp).toInt();
    dbCacheSize = settings->value("dbCacheSize", defaults.dbCacheSize).toInt();
    excludeRemovable = settings->value("excludeRemovable", defaults.excludeRemovable).toBool();
    excludeCD = settings->value("excludeCD", defaults.excludeCD).toBool();
    basePath = settings->value("basePath").toString();
    useMaxCache = settings->value("useMaxCache", defaults.useMaxCache).toBool();
    maxCache = settings->value("maxCache", defaults.maxCache).toInt();
    dbCheck = settings->value("dbCheck", defaults.dbCheck).toBool();
    thumbWidth = settings->value("thumbWidth", defaults.thumbWidth).toInt();
    thumbHeight = settings->value("thumbHeight", defaults.thumbHeight).toInt();

    folder = settings->value("folder").toStringList();
    const QStringList flags = settings->value("folderFlag").toStringList();
    folderFlag.clear();
    for (int i = 0; i < folder.size(); ++i)
        folderFlag.append(flags.value(i).toInt() != 0);
    settings->endGroup();
}

void CatalogSettings::save(QSettings *settings) const
{
    QStringList flags;
    for (bool included : folderFlag)
        flags.append(included ? "1" : "0");

    settings->beginGroup("DB");
    settings->setValue("useCatalog", useCatalog);
    settings->setValue("thumbInDB", thumbInDB);
    settings->setValue("folder", folder);
    settings->setValue("cacheComp", cacheComp);
    settings->setValue("excludeRemovable", excludeRemovable);
    settings->setValue("excludeCD", excludeCD);
    settings->setValue("basePath", QString(basePath));
    settings->setValue("useMaxCache", useMaxCache);
    settings->setValue("maxCache", maxCache);
    settings->setValue("thumbWidth", thumbWidth);
    settings->setValue("thumbHeight", thumbHeight);
    settings->setValue("dbCacheSize", uint(dbCacheSize));
    settings->setValue("dbCheck", int(dbCheck));
    settings->setValue("folderFlag", flags);
    settings->endGroup();
}

static bool isDriveExcluded(const CatalogSettings &settings, const QString &path)
{
    if (path.startsWith('@') || !(settings.excludeCD || settings.excludeRemovable))
        return false;
    switch (platform::volumeKind(path)) {
    case platform::VolumeKind::optical:
        return settings.excludeCD;
    case platform::VolumeKind::removable:
        return settings.excludeRemovable;
    case platform::VolumeKind::fixed:
        return settings.excludeRemovable && platform::isUsbVolume(path);
    default:
        return false;
    }
}

bool CatalogSettings::isPathAllowed(const QString &folderPath) const
{
    // What was extracted for a tool goes when the program ends, see TemporaryFileList.
    if (folderPath.contains("/lumora_temp_") || isDriveExcluded(*this, folderPath))
        return false;

    // A rule wins when it is longer than the last matching rule of the other kind.
    const QString path = platform::withLastSlash(folderPath);
    bool allowed = true;
    int lastIncludeLength = 0, lastExcludeLength = 0;
    for (int i = 0; i < folder.size(); ++i) {
        const QString &rule = folder[i];
        if (rule != "*" && !path.startsWith(rule))
            continue;
        const bool includes = folderFlag.value(i);
        if (rule.size() > (includes ? lastExcludeLength : lastIncludeLength)) {
            allowed = includes;
            (includes ? lastIncludeLength : lastExcludeLength) = rule.size();
        }
    }
    return allowed;
}

static bool isBasePath(const QString &path)
{
    return !path.isEmpty() && path != "/";
}

bool CatalogSettings::hasBasePath() const
{
    return isBasePath(basePath);
}

QString CatalogSettings::toStoredPath(const QString &path) const
{
    const QString base = basePath;
    if (!isBasePath(base))
        return path;
    if (path.startsWith(base))
        return '@' + path.mid(base.size());
    return path + '/' == base ? QStringLiteral("@") : path;
}

QString CatalogSettings::fromStoredPath(const QString &path) const
{
    const QString base = basePath;
    if (!isBasePath(base) || !path.startsWith('@'))
        return path;
    return base + path.mid(path.startsWith("@/") ? 2 : 1);
}

QString CatalogSettings::absolutePath(const QString &path) const
{
    const bool hasDrive = path.size() > 3 && path[1] == ':' && path[2] == '/';
    return path.startsWith('/') || hasDrive ? path : QString(basePath) + path;
}

bool CatalogPathFilter::isAllowed(const QString &folderPath)
{
    if (folderPath != lastPath) {
        lastAnswer = settings.isPathAllowed(folderPath);
        lastPath = folderPath;
    }
    return lastAnswer;
}
