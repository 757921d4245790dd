// The icon, the tooltip and the label lines of an ItemData.
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "items/model/itemdetails.h"
#include "items/templates/infofields.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefieldtable.h"
#include "platform/shell.h"
#include "widgets/diskanswer.h"

#include <QFileIconProvider>
#include <QPixmapCache>

// Null pixmaps are left out, so that the icon itself is null if there was no usable one. icon()
// relies on this to fall back on the provider.
static QIcon iconOfPixmaps(const QList<QPixmap> &pixmaps)
{
    QIcon icon;
    for (const QPixmap &pixmap : pixmaps) {
        if (!pixmap.isNull())
            icon.addPixmap(pixmap);
    }
    return icon;
}

// Keeps the icon in the detail block until rename() drops it. The height is not used, and a width
// of 0 or less asks for the real icon even if a thumbnail is due.
QIcon ItemData::icon(QFileIconProvider *provider, int width, int) const
{
    if (!details().icon.isNull())
        return details().icon;

    // A thumbnail is about to take its place, and must not wait for the desktop's icon theme to be read.
    const bool thumbnailDue = !isThumbnailLoaded() || details().thumbnail;
    if (width > 0 && !isDir() && thumbnailDue && (fileTypeFlags() & FileTypeManager::Image))
        return provider->icon(QFileIconProvider::File);

    QIcon &cached = ownDetails().icon;
    if (isParentEntry())
        cached = QIcon(AppSettings::instance()->devicePixelRatio > 1.0 ? "ICONS:up_64.png" : "ICONS:up_32.png");
    else if (!isDir())
        cached = iconOfPixmaps({ systemIcon(16, 16), systemIcon(32, 32), systemIcon(48, 48), systemIcon(256, 256) });
    // Reached by folders, and by files for which the system gave no pixmap.
    if (cached.isNull())
        cached = provider->icon(isDir() ? QFileIconProvider::Folder : QFileIconProvider::File);
    return cached;
}

// A file with an icon of its own, or without an extension, is asked about each time. The others
// share one pixmap per extension and size class, or a folder of a thousand equal files would ask
// the system a thousand times.
QPixmap ItemData::systemIcon(int width, int height) const
{
    const QString own = archiveEntry ? QString() : askForOwnIcon(filePath());
    const QString extension = itemInfo->suffix().toUpper();
    if (!own.isEmpty() || extension.isEmpty())
        return platform::typeIcon(filePath(), own, width, height);

    // Counts the limits reached: 16 gives 0, 32 gives 1, 48 gives 2 and 256 gives 3, so a 48 pixel
    // icon of a .txt file has the key "qt_2.TXT". Sizes within a class share the pixmap that was
    // asked for first.
    const int side = qMin(width, height), sizeClass = (side >= 32) + (side >= 48) + (side >= 256);
    const QString key = QStringLiteral("qt_%1.").arg(sizeClass) + extension;
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = platform::typeIcon(filePath(), own, width, height);
        QPixmapCache::insert(key, pixmap);
    }
    return pixmap;
}

// The data point into this record, so it must outlive them and its image information must not
// change while they are in use.
void ItemData::fillTemplateData(TemplateData &data) const
{
    data.borrowItemSource(info());
    data.flags |= TemplateData::HasAnnotation | TemplateData::HasRatingAndLabel;
    if (isDir())
        data.flags |= TemplateData::IsFolder;
    if (isTagged())
        data.flags |= TemplateData::IsTagged;
    data.annotation = description();
    data.ratingAndLabel = ratingLabel;
    data.catalogImageId = catalogId;
    data.path = filePath();
    data.keepSlash = 1;
    data.metadata = metadata();
    // Metadata is set before this return, because a film has some without having a picture size.
    if (!ensureInfo())
        return;
    data.loadedImage = &imageInfo().info;
    data.rawComment = imageInfo().info.comment;
}

QString ItemData::tooltipText(const QString &tooltipTemplate, int row, int count, TemplateFileCache *cache) const
{
    TemplateData data;
    fillTemplateData(data);
    data.flags |= TemplateData::EscapeHtml;
    data.listIndex = row;
    data.listCount = count;
    data.fileCache = cache;
    const QString plain = QStringLiteral("{Filename With Ext}\n{Modified Date}\n{Annotation}");
    QString text;
    // Without picture information the user's template gives way to a short one of name, date and
    // annotation.
    expandTemplate(text, ensureInfo() ? tooltipTemplate : plain, folderPath(), fileName(), data);
    return text;
}

void ItemData::buildLabels() const
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    // The sizes differ once the settings show more or fewer labels. A change that keeps their
    // number is noticed only through updateLabels().
    if (labelsValid && details().labelLines.size() == appearance.thumbLabels.size())
        return;

    Details &own = ownDetails(); // first, since the data borrow from it
    TemplateData data;
    fillTemplateData(data);
    if (appearance.useVideoInfo)
        data.flags |= TemplateData::UseMediaInfo;
    own.labelLines.clear();
    own.labelFields.clear();
    for (int row : appearance.thumbLabels) {
        const int id = infoFieldId(row);
        QString text;
        // Names need no picture information. The rating and label field gets an empty text, but
        // its id still goes into labelFields.
        if (infoFieldIsFilename(row))
            text = isDir() || isParentEntry() ? fileName() : fileNamePart(row, fileName());
        else if (id != FieldRatingAndLabel && (ensureInfo() || !infoFieldNeedsImageInfo(row)))
            evaluateInfoField(row, text, data, appearance.customLabels);
        // Each field adds one line, even an empty one, so that lines and ids share their index and
        // the size test above holds. Line breaks become spaces to keep it a single line.
        own.labelLines.append(text.replace('\r', ' ').replace('\n', ' '));
        own.labelFields.append(id);
    }
    labelsValid = true;
}

// The reference is into the detail block, so it should not be kept across a change to the record.
const QVector<QString> &ItemData::labelLines() const
{
    buildLabels();
    return details().labelLines;
}

const QVector<int> &ItemData::labelFields() const
{
    buildLabels();
    return details().labelFields;
}
