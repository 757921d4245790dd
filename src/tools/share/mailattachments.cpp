#include "tools/share/mailattachments.h"

#include "core/filetypemanager.h"
#include "disk/archive/zipfiles.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"

static QSize boxFor(const Bitmap &image, const MailParameters &parameters)
{
    const QSize boxes[] = { image.size(), { 1024, 768 }, { 800, 600 }, { 640, 480 }, { 320, 240 },
        { parameters.width, parameters.height } };
    return boxes[qBound(0, parameters.sizeChoice, int(MailParameters::Custom))];
}

static bool tellsOfItsMaker(const Bitmap &image)
{
    const auto types = { ZOV_BLOCK_EXIF, ZOV_BLOCK_PHOTOSHOP, ZOV_BLOCK_XMP };
    return std::any_of(
        types.begin(), types.end(), [&](int type) { return zovHasMetadataBlock(image.metadata(), type); });
}

// The image to send in place of the file; null when the file goes as it is.
static Bitmap imageToConvert(const QString &file, const MailParameters &parameters)
{
    const bool originalSize = parameters.sizeChoice == MailParameters::Original;
    const bool isJpeg = QStringList{ "jpg", "jpeg", "jif" }.contains(QFileInfo(file).suffix().toLower());
    const bool changesFormat = parameters.convertToJpeg && !(originalSize && isJpeg);
    // A film or a document would lose more than its metadata.
    const bool strips = parameters.deleteMetadata
        && !FileTypeManager::instance()->is(file, FileTypeManager::Video | FileTypeManager::PostScript);
    Bitmap image;
    if ((originalSize && !changesFormat && !strips) || image.load(file) != ZOV_OK)
        return Bitmap();
    const QSize box = boxFor(image, parameters);
    const bool shrinks = !originalSize && (image.width() >= box.width() || image.height() >= box.height());
    // Who asks for that must not give away the place of a photo, whatever the other choices are.
    const bool hasMetadata = isJpeg ? image.metadata() != nullptr : tellsOfItsMaker(image);
    return changesFormat || shrinks || (strips && hasMetadata) ? image : Bitmap();
}

static int writeJpeg(Bitmap image, const QString &path, const MailParameters &parameters, const SaveSettings &settings)
{
    if (image.loadTransform())
        ZOV::setOrientationTag(image.metadata(), 1);
    if (parameters.deleteMetadata)
        image.cleanMetadata(Bitmap::CleanExif | Bitmap::CleanIptc | Bitmap::CleanXmp | Bitmap::CleanComment);
    ZOV_BITMAP *record = image.zovBitmap();
    const QSize box = boxFor(image, parameters);
    int status = image.type() == ZOV_COLORS ? zovChangeColorDepth(record, nullptr, ZOV_TO_RGB) : ZOV_OK;
    if (!status && box != image.size()) {
        status = zovResizeFit(
            record, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO | ZOV_FIT_TURN_BOX, ZOV_RESIZE_LANCZOS);
    }
    return status ? status : ZOV::saveWithSettings(path, record, zovGetFormatIndexByName("jpeg"), settings);
}

MailAttachments::MailAttachments(const QStringList &files, const MailParameters &parameters)
    : files(files)
    , parameters(parameters)
    , saveSettings(LoadOptions::instance()->saveSettings)
    , folder(QDir::tempPath() + "/Lumora_mail-XXXXXX")
{
    saveSettings.JPEGQuality = parameters.quality;
    saveSettings.useOriginalJPEGQuality = false;
    saveSettings.JPEGOptimizeHuffmanTable = true;
    saveSettings.keepEXIF = saveSettings.keepIPTC = saveSettings.keepXMP = !parameters.deleteMetadata;
}

void MailAttachments::run()
{
    emit progressStarted(files.size());
    for (int i = 0; i < files.size() && !cancelled; ++i) {
        emit progressChanged(i);
        prepareMailAttachment(files[i]);
    }
    if (parameters.zip && failed.isEmpty() && !cancelled)
        pack();
}

void MailAttachments::prepareMailAttachment(const QString &file)
{
    const QFileInfo info(file);
    if (!info.isFile() || !info.isReadable())
        return failed.append(file);
    const Bitmap image = imageToConvert(file, parameters);
    if (image.isNull())
        return attach(file, unusedName(info.fileName()));
    const QString name = unusedName(info.fileName().contains('.') ? info.completeBaseName() + ".jpg" : info.fileName());
    if (folder.isValid() && writeJpeg(image, folder.filePath(name), parameters, saveSettings) == ZOV_OK)
        attach(folder.filePath(name), name);
    else
        failed.append(file);
}

void MailAttachments::attach(const QString &path, const QString &name)
{
    paths << path;
    names << name;
    usedNames << name.toLower();
}

QString MailAttachments::unusedName(const QString &name) const
{
    const int end = name.contains('.') ? name.lastIndexOf('.') : name.size();
    QString candidate = name;
    for (int number = 2; usedNames.contains(candidate.toLower()); ++number)
        candidate = QString(name).insert(end, QString(" (%1)").arg(number));
    return candidate;
}

void MailAttachments::pack()
{
    const QString name = "archive.zip";
    if ((!folder.isValid() || !zipFiles(folder.filePath(name), paths, {}, &failed)) && failed.isEmpty())
        failed << name;
    paths = QStringList(folder.filePath(name));
    names = QStringList(name);
}
