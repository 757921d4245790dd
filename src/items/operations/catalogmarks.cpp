#include "items/operations/catalogmarks.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/pathparts.h"

#include <QDateTime>
#include <QFileInfo>

void giveMarksToCopy(const QString &path, const QString &copy)
{
    CDB *catalog = CDB::instance();
    const auto stored = [](const QString &path) { return catalogSettings().toStoredPath(folderOfPath(path)); };
    const int imageId = catalog->getImageId(stored(path), fileNameOfPath(path));
    if (imageId <= 0)
        return;
    const QFileInfo file(copy);
    catalog->giveMarksToCopy(imageId, stored(copy), fileNameOfPath(copy), file.lastModified(), file.size());
}
