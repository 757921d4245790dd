#include "items/maintenance/updateprocesses.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/myfileattribute.h"
#include "core/mythumbsettings.h"
#include "items/model/itemdata.h"
#include "items/operations/iptcwriter.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"

#include <QDirIterator>

// The iterator enters no folder twice, whatever the links say.
static void forEachFileBelow(
    const QFileInfo &folder, const std::atomic<bool> &cancelled, const std::function<void(const QFileInfo &)> &visit)
{
    // All are listed first: writing makes sidecars and replaces files, which a running listing may meet again.
    QStringList paths;
    QDirIterator entries(
        folder.absoluteFilePath(), QDir::Files, QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
    while (entries.hasNext() && !cancelled)
        paths.append(entries.next());
    for (int i = 0; i < paths.size() && !cancelled; ++i)
        visit(QFileInfo(paths[i]));
}

static QString storedFolderOf(const QFileInfo &file)
{
    return catalogSettings().toStoredPath(file.absoluteFilePath().chopped(file.fileName().size()));
}

MyUpdateDatabaseProcess::MyUpdateDatabaseProcess(const QStringList &files)
    : files(files)
    , importKeywords(MyThumbSettings::instance()->metadataOptions.importKeywords)
    , importFaces(MyThumbSettings::instance()->metadataOptions.importFace)
{
    setCatalog(CDB::instance());
}

void MyUpdateDatabaseProcess::run()
{
    emit progressStarted(files.size());
    CatalogTransaction transaction(CDB::instance());
    for (int i = 0; i < files.size() && !cancelled; ++i) {
        const QFileInfo entry(files[i]);
        if (entry.isDir())
            updateFolder(entry, transaction);
        else
            updateSelectedFile(entry);
        transaction.commitWhenOld();
        emit progressChanged(i);
    }
}

void MyUpdateDatabaseProcess::updateFolder(const QFileInfo &folder, CatalogTransaction &transaction)
{
    forEachFileBelow(folder, cancelled, [&](const QFileInfo &file) {
        updateCatalogEntry(file, importKeywords);
        transaction.commitWhenOld();
    });
}

// Only what is about to be read back from the file is dropped.
void MyUpdateDatabaseProcess::updateSelectedFile(const QFileInfo &file)
{
    if (!file.isReadable() || !allowedFolders.isAllowed(file.absolutePath()))
        return;
    CDB *catalog = CDB::instance();
    const QString folder = storedFolderOf(file);
    const int imageId = catalog->getImageId(folder, file.fileName());
    if (importKeywords)
        catalog->invalidateImageByPath(folder, file.fileName());
    else
        catalog->invalidateImage(imageId);
    if (importFaces && imageId > 0)
        catalog->deleteImageProp(imageId, CDB::personNames);
    updateCatalogEntry(file, importKeywords);
}

MyUpdateFilesProcess::MyUpdateFilesProcess(const QStringList &files)
    : files(files)
    , options(MyThumbSettings::instance()->metadataOptions)
    , keepFileDates(AppSettings::instance()->metaKeepDate)
    , localizedSort(AppSettings::instance()->localizedSortCategory)
{
}

void MyUpdateFilesProcess::run()
{
    CDB *catalog = CDB::instance();
    bool ok;
    tags = tagsById(catalog->getTagTree(localizedSort, &ok));
    if (!ok) {
        if (catalog->isConnected())
            failedFiles = files;
        return;
    }

    emit progressStarted(files.size());
    for (int i = 0; i < files.size() && !cancelled; ++i) {
        const QFileInfo entry(files[i]);
        if (entry.isDir())
            writeFolder(entry);
        else
            writeFile(entry);
        emit progressChanged(i);
    }
}

void MyUpdateFilesProcess::writeFolder(const QFileInfo &folder)
{
    forEachFileBelow(folder, cancelled, [this](const QFileInfo &file) { writeFile(file); });
}

// A key with a prefix that we do not know would be written into this schema.
static bool keepsItsSchema(const QString &key)
{
    QByteArray schema, path;
    return xmpSplitKey(key.toUtf8(), schema, path) && (schema != xmp::iptcCore || key.startsWith("Iptc4xmpCore."));
}

// What a sidecar is to take over from the file: all but the keywords, the parts of arrays, and what it
// has already, which is the newer.
static QVariantMap simpleXmpProperties(const QString &path, const MetadataUpdateOptions &options)
{
    const QString sidecar = xmpSidecarPath(path, options);
    const QVariantMap inSidecar = QFile::exists(sidecar) ? XmpMetadata(sidecar).propertyMap() : QVariantMap();
    QVariantMap fields = XmpMetadata(path).propertyMap();
    for (const QString &key : fields.keys()) {
        if (key.contains('[') || key == "lr.hierarchicalSubject" || key == "dc.subject" || inSidecar.contains(key)
            || !keepsItsSchema(key))
            fields.remove(key);
    }
    return fields;
}

void MyUpdateFilesProcess::writeFile(const QFileInfo &file)
{
    CDB *catalog = CDB::instance();
    const QString path = file.absoluteFilePath();
    int rating = 0, colorLabel = 0;
    const int imageId = catalog->getRatingColor(storedFolderOf(file), file.fileName(), rating, colorLabel);
    if (imageId <= 0)
        return;

    bool ok;
    QStringList categoryPaths;
    for (const QPair<int, int> &assignment : catalog->getImagesTags({ imageId }, &ok))
        categoryPaths.append(categoryPathFromRows(assignment.second, tags));
    categoryPaths.removeAll(QString());
    if (!ok)
        return failedFiles.append(path);

    MetadataUpdateOptions fileOptions = options;
    QVariantMap fields;
    if (options.updateSidecar || !canWriteEmbeddedMetadata(path)) {
        fileOptions.updateSidecar = true;
        fileOptions.exportFlags |= MetadataUpdateOptions::ExportXmp;
        fields = simpleXmpProperties(path, fileOptions);
    }
    fields["xmp.Rating"] = QString::number(rating);
    fields["xmp.Label"] = labelNameAt(colorLabel);
    fields["HierarchicalKeyword"] = categoryPaths;

    constexpr int alsoIptc = 1;
    const MyFileAttribute before(path, true);
    if (!writeXmpFieldsToFile(path, fields, alsoIptc, fileOptions))
        failedFiles.append(path);
    before.restore(MyFileAttribute::Attributes | (keepFileDates ? MyFileAttribute::Times : 0));
}

#include "moc_updateprocesses.cpp"
