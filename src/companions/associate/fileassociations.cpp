/*
 * Passes questions and changes for one extension on to the platform layer, and groups the
 * extensions that name one kind of file.
 */
#include "companions/associate/fileassociations.h"

#include "core/registration.h"
#include "platform/associations.h"

QString groupOfExtension(const QString &extension)
{
    static const QStringList groups[] = { { "ico" }, { "icns" }, { "jpg", "jif", "jpeg" }, { "bmp" }, { "emf" },
        { "gif" }, { "jp2" }, { "jpc" }, { "pcx" }, { "png" }, { "psd" }, { "tga" }, { "tif", "tiff" }, { "webp" },
        { "wmf" }, { "jxl" }, { "heic" } };
    for (const QStringList &group : groups) {
        // The comparison is case-sensitive: "tiff" gives "tif", "TIFF" gives an empty string.
        if (group.contains(extension))
            return group.first();
    }
    return QString();
}

bool isExtensionAssociated(const QString &extension)
{
    return platform::isDefaultFor(extension);
}

bool registerApplication(const QString &program)
{
    return registerWithSystem(program);
}

bool registerExtension(const QString &extension)
{
    return platform::setDefaultFor(extension);
}

bool unregisterExtension(const QString &extension)
{
    // An extension for which the program isn't the default counts as done, and nothing is cleared.
    return !platform::isDefaultFor(extension) || platform::clearDefaultFor(extension);
}

bool unregisterAssociations(const QStringList &extensions)
{
    // The extensions go first, while the program is still registered; the answer is that of the
    // last step.
    for (const QString &extension : extensions)
        unregisterExtension(extension);
    return platform::unregisterApplication();
}
