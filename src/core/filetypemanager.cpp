#include "core/filetypemanager.h"

#include "core/extensions.h"
#include "libzov/core/zov.h"

#include <QSettings>

// In both tables a later row takes an extension away from an earlier one.
static const struct {
    uint flag;
    const char *extensions;
} fixedTypes[] = {
    { FileTypeManager::Mng, "mng jng" },
    { FileTypeManager::WebPage, "htm html xml" },
    { FileTypeManager::Svg, "svg svgz" },
    { FileTypeManager::Flash, "swf flv" },
    { FileTypeManager::Shortcut, "lnk" },
    { FileTypeManager::Program, "exe" },
    { FileTypeManager::Slideshow, "sld" },
    { FileTypeManager::OfficeOpenXml, "docx dotx docm dotm xlsx xltx xlsm xltm pptx potx pptm potm vsdx" },
    { FileTypeManager::OpenDocument,
        "odt ott ods ots fods odp otp fodp odg otg fodg odi oti odc otc odf otf oth odm odb" },
    { FileTypeManager::CorelDraw, "cdr cdt" },
    { FileTypeManager::Craft, "craft" },
    { FileTypeManager::Krita, "kra" },
};

static const struct {
    const char *key;
    uint flag;
    const char *defaults;
} categories[] = {
    { "Format/ps", FileTypeManager::PostScript, "pdf eps epsf ps ai" },
    { "Format/text", FileTypeManager::Text, "txt c c++ cpp cc h pas gcode js css php ini xmp" },
    { "Format/avi", FileTypeManager::Avi, "avi divx vfw asf mkv wmv vob" },
    { "Format/qt", FileTypeManager::QuickTime, "mov qt 3gp 3g2 3gp2" },
    { "Format/mpeg", FileTypeManager::Mpeg, "mpg m1s m1v mpa mpe mpm mpeg m2v mp4 mts m2ts m4v" },
    { "Format/video", FileTypeManager::OtherVideo, "flv webm rm mkv mxf ts" },
    { "Format/audio", FileTypeManager::Audio, "wav mp3 mid rmi au snd aif wma asx mp2 mp+ mpc mpp ogg flac m4a" },
    { "Format/archive", FileTypeManager::Archive, "zip gz tgz tar rar arj 7z cbr cbz" },
};

FileTypeManager *FileTypeManager::instance()
{
    // Never deleted: a loader may still ask while the program ends.
    static auto *manager = new FileTypeManager;
    return manager;
}

FileTypeManager::FileTypeManager()
{
    for (int index = 0, count = zovGetNumberOfFormats(); index < count; ++index) {
        ZOV_FORMAT_INFO info;
        if (zovDescribeFormat(index, &info) == 0 && (info.status & ZOV_FORMAT_READABLE))
            assign(Image, QString::fromLatin1(info.extensions).split(',', Qt::SkipEmptyParts));
    }
    for (const auto &type : fixedTypes)
        assign(type.flag, QString(type.extensions).split(' '));
}

void FileTypeManager::assign(uint flag, const QStringList &extensions)
{
    for (const QString &extension : extensions)
        types.insert(extension, flag);
}

uint FileTypeManager::typeOf(const QString &filename) const
{
    const int dot = filename.lastIndexOf('.');
    if (dot < 0)
        return 0;
    const QString extension = filename.mid(dot + 1).toLower();
    QReadLocker locker(&lock);
    return types.value(extension);
}

QString FileTypeManager::extensions(uint mask) const
{
    QStringList found;
    QReadLocker locker(&lock);
    for (auto type = types.begin(); type != types.end(); ++type) {
        if (type.value() & mask)
            found.append(type.key() + ' ');
    }
    found.sort();
    return found.join(QString());
}

void FileTypeManager::readCategories(QSettings &settings)
{
    QWriteLocker locker(&lock);
    for (const auto &category : categories)
        assign(
            category.flag, settings.value(category.key, category.defaults).toString().split(' ', Qt::SkipEmptyParts));
    // Stored lists call it a film, but it holds what a phone has done to a photo.
    types.remove("aae");
}

void FileTypeManager::writeCategories(QSettings &settings) const
{
    for (const auto &category : categories)
        settings.setValue(category.key, extensions(category.flag).trimmed());
}

void FileTypeManager::addExtensions(uint flag, const QString &list)
{
    const FileTypeManager original; // pictures that were in the list are pictures again
    QWriteLocker locker(&lock);
    for (const QString &extension : types.keys(flag)) {
        types.remove(extension);
        if (const uint own = original.types.value(extension))
            types.insert(extension, own);
    }
    assign(flag, typedExtensions(list));
}
