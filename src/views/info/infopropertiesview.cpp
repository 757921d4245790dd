/*
 * Builds the page in one pass: fill starts a group with addGroup, the rows that follow land in the
 * group started last, and showGroups finally moves the finished groups into the tree. The slot
 * numbers, not the order of the calls, decide where a group stands. Values come from the item,
 * from the image and file info that the pane holds, and from MediaInfo for films and sound. A
 * value without text makes no row, so most values are passed on untested.
 */
#include "views/info/infopropertiesview.h"

#include "core/displaytext.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "image/films/mediainfo.h"
#include "items/model/itemlabels.h"
#include "items/model/itemmodel.h"
#include "metadata/icc/iccprofiletexts.h"
#include "platform/shell.h"
#include "platform/text.h"
#include "views/info/infoitemdelegate.h"
#include "views/info/previewinfo.h"
#include "widgets/diskanswer.h"

#include <QTreeWidget>
#include <QtEndian>

namespace {

// The number is both the position of a group in the tree and the index of its remembered expanded
// state. That state is stored with the settings, so a changed number would give a group the saved
// state of another one.
enum Slot { FileSlot = 0, ImageSlot = 1, ExtraInfoSlot = 2, ExtraSlot = 3, AudioSlot = 5, VideoSlot = 6 };

// The labels that the pane shares with the thumbnails' info fields.
struct Info {
    // The class name is the translation context. It has to stay equal to the "Info" in the tables
    // below, or their labels would no longer be found.
    Q_DECLARE_TR_FUNCTIONS(Info)
};

// One line of the film and sound tables: which parameter to ask of which stream, and the label to
// show it under.
struct MediaRow {
    // Kept untranslated here; addMediaGroups translates it when the row is made.
    const char *label;
    MediaInfo::StreamKind stream;
    const char *parameter;
};

} // namespace

// Set in column 1 of the icon row. The base class uses the same number for its slots, but in
// column 0 of the group rows, so the two don't meet.
static constexpr int IconFileRole = Qt::UserRole + 1;

static constexpr MediaRow videoRows[] = {
    { QT_TRANSLATE_NOOP("Info", "Format"), MediaInfo::Video, "Format" },
    { QT_TRANSLATE_NOOP("Info", "Encoded date"), MediaInfo::General, "Encoded_Date" },
    { QT_TRANSLATE_NOOP("Info", "Codec"), MediaInfo::Video, "Codec" },
    { QT_TRANSLATE_NOOP("Info", "Width"), MediaInfo::Video, "Width" },
    { QT_TRANSLATE_NOOP("Info", "Height"), MediaInfo::Video, "Height" },
    { QT_TRANSLATE_NOOP("Info", "Duration"), MediaInfo::Video, "Duration/String1" },
    { QT_TRANSLATE_NOOP("Info", "Bit rate"), MediaInfo::Video, "BitRate/String" },
    { QT_TRANSLATE_NOOP("Info", "Aspect ratio"), MediaInfo::Video, "DisplayAspectRatio/String" },
    { QT_TRANSLATE_NOOP("Info", "Frame rate mode"), MediaInfo::Video, "FrameRate_Mode" },
    { QT_TRANSLATE_NOOP("Info", "Frame rate"), MediaInfo::Video, "FrameRate" },
    { QT_TRANSLATE_NOOP("Info", "Compression mode"), MediaInfo::Video, "Compression_Mode" },
    { QT_TRANSLATE_NOOP("Info", "Bits/sample"), MediaInfo::Video, "Resolution" },
    { QT_TRANSLATE_NOOP("Info", "Copyright"), MediaInfo::General, "Copyright" },
    { QT_TRANSLATE_NOOP("Info", "Comment"), MediaInfo::General, "Comment" },
};

static constexpr MediaRow audioRows[] = {
    { QT_TRANSLATE_NOOP("Info", "Format"), MediaInfo::Audio, "Format" },
    { QT_TRANSLATE_NOOP("Info", "Format version"), MediaInfo::Audio, "Format_Version" },
    { QT_TRANSLATE_NOOP("Info", "Format profile"), MediaInfo::Audio, "Format_Profile" },
    { QT_TRANSLATE_NOOP("Info", "Format settings"), MediaInfo::Audio, "Format_Settings" },
    { QT_TRANSLATE_NOOP("Info", "Codec"), MediaInfo::Audio, "Codec" },
    { QT_TRANSLATE_NOOP("Info", "Duration"), MediaInfo::Audio, "Duration/String1" },
    { QT_TRANSLATE_NOOP("Info", "Bit rate mode"), MediaInfo::Audio, "BitRate_Mode" },
    { QT_TRANSLATE_NOOP("Info", "Bit rate"), MediaInfo::Audio, "BitRate/String" },
    { QT_TRANSLATE_NOOP("Info", "Sampling rate"), MediaInfo::Audio, "SamplingRate/String" },
    { QT_TRANSLATE_NOOP("Info", "Frame rate"), MediaInfo::Audio, "FrameRate" },
    { QT_TRANSLATE_NOOP("Info", "Compression mode"), MediaInfo::Audio, "Compression_Mode" },
};

// Added below the audio rows for sound files only; a film doesn't get them.
static constexpr MediaRow albumRows[] = {
    { QT_TRANSLATE_NOOP("Info", "Album"), MediaInfo::General, "Album" },
    { QT_TRANSLATE_NOOP("Info", "Title"), MediaInfo::General, "Title" },
    { QT_TRANSLATE_NOOP("Info", "Performer"), MediaInfo::General, "Performer" },
    { QT_TRANSLATE_NOOP("Info", "Genre"), MediaInfo::General, "Genre" },
    { QT_TRANSLATE_NOOP("Info", "Recorded date"), MediaInfo::General, "Recorded_Date" },
    { QT_TRANSLATE_NOOP("Info", "Copyright"), MediaInfo::General, "Copyright" },
    { QT_TRANSLATE_NOOP("Info", "Comment"), MediaInfo::General, "Comment" },
};

InfoPropertiesView::InfoPropertiesView(PreviewInfo *host)
    : InfoTreeView(host, FileSlot)
{
    // The base class turns uniform heights on. Here a comment can have several lines and the icon
    // row is taller than text, so each row needs its own height.
    tree->setUniformRowHeights(false);
    // A view doesn't own its delegate, so the parent given here is what deletes it.
    tree->setItemDelegate(new InfoItemDelegate(host, this));
    connect(tree, &QTreeWidget::itemDoubleClicked, this, &InfoPropertiesView::onItemDoubleClicked);
}

void InfoPropertiesView::commitEditor()
{
    // Moving the current index away makes the view commit the editor's data and close it. Without
    // an open editor nothing happens, and the current row stays for clearGroups to remember.
    if (tree->currentItem() && tree->isPersistentEditorOpen(tree->currentItem(), 1))
        tree->setCurrentIndex({});
}

void InfoPropertiesView::onItemDoubleClicked(QTreeWidgetItem *row)
{
    // Rows other than the icon row have no such data and give an empty string, so a double click
    // on them does nothing here.
    if (const QString file = row->data(1, IconFileRole).toString(); !file.isEmpty())
        platform::showInFileManager(file);
}

void InfoPropertiesView::fill(ItemData &item)
{
    // The info is dereferenced untested: the item must have one by the time the page is filled.
    addFileGroup(*item.info(), item);
    const ZOV_FILEINFO &info = host->currentFileInfo().info;
    // Without an image, or with a width of 0, the groups that describe the picture are left out;
    // the file and media groups don't depend on it.
    if (host->hasImage() && info.width > 0) {
        addImageGroup(info);
        addTextPairsGroup();
        addProfileGroup();
        addExtraInfoGroup(info);
    }
    addMediaGroups(item);
    showGroups();
}

void InfoPropertiesView::addFileGroup(const ItemInfo &file, ItemData &item)
{
    addGroup(FileSlot, tr("File"));
    addItem(tr("Filename"), file.fileName());
    addItem(tr("Filepath"), QDir::toNativeSeparators(file.path()));
    addItem(tr("Description"), platform::typeName(file.filePath()));
    addItem(tr("File size"), formatFileSize(file.size()) + " (" + QLocale().toString(file.size()) + ')');
    addItem(tr("Creation date/time"), infoDateText(file.birthTime()));
    addItem(tr("Modified date/time"), infoDateText(file.lastModified()));
    addItem(tr("Accessed date/time"), infoDateText(file.lastRead()));
    addMarkRow(tr("Rating"), InfoItemDelegate::RatingRow, item);
    addMarkRow(tr("Color Label"), InfoItemDelegate::ColorLabelRow, item);
    addIconRow(file.filePath());
    addItem(tr("Annotation"), item.description());
}

// The delegate paints the item's value; the text is what gets copied.
void InfoPropertiesView::addMarkRow(const QString &name, int kind, ItemData &item)
{
    // A number is never an empty text and the File group has just been started, so addItem returns
    // a row here and the pointer needs no test.
    QTreeWidgetItem *row
        = addItem(name, QString::number(kind == InfoItemDelegate::RatingRow ? item.rating() : item.colorLabel()));
    row->setFlags(row->flags() | Qt::ItemIsEditable);
    row->setData(1, InfoItemDelegate::RowKindRole, kind);
    // A bare pointer that keeps nothing alive: the row must be cleared before the item goes.
    row->setData(1, ItemModel::ItemDataPointerRole, QVariant::fromValue<void *>(&item));
}

void InfoPropertiesView::addIconRow(const QString &path)
{
    QString text, file;
    QIcon icon;
    // If no icon can be found the row is left out altogether.
    if (!platform::defaultIcon(path, askForOwnIcon(path), &text, &file, &icon))
        return;
    // An empty text makes no row, so unlike in addMarkRow the result has to be tested.
    if (QTreeWidgetItem *row = addItem(tr("File's icon"), text)) {
        row->setData(1, IconFileRole, file);
        row->setIcon(1, icon.pixmap(32, 32));
    }
}

static QString compressionText(const ZOV_FILEINFO &info)
{
    if (info.compression == ZOV_COMPRESSION_NONE)
        return Info::tr("None");
    // Zeroed, so that the name is a terminated, empty string even if nothing is copied into it.
    char name[256] = {};
    zovCopyCompressionName(name, sizeof name, info.compression, info.compressionText);
    return QString::fromLatin1(name);
}

static QString originText(int origin)
{
    // The origin is a pair of flags, bottom and right. With neither set, or with a value not
    // listed, the text is that of the usual top left corner.
    switch (origin) {
    case ZOV_ORIGIN_RIGHT:
        return InfoPropertiesView::tr("Top-Right");
    case ZOV_ORIGIN_BOTTOM:
        return InfoPropertiesView::tr("Bottom-Left");
    case ZOV_ORIGIN_BOTTOM | ZOV_ORIGIN_RIGHT:
        return InfoPropertiesView::tr("Bottom-Right");
    default:
        return InfoPropertiesView::tr("Top-Left");
    }
}

void InfoPropertiesView::addImageGroup(const ZOV_FILEINFO &info)
{
    // May be null, as the tests below allow for; the rows that need it are then skipped or take
    // their value from the file info.
    const ZOV_BITMAP *image = host->currentImage();
    // Bits per pixel over all components: 3 components of 8 bits give 24.
    const int bits = info.components * info.bitsPerComponent;
    addGroup(ImageSlot, tr("Image"));
    addItem(Info::tr("Format"), QString::fromLatin1(info.formatName));
    addNumberItem(Info::tr("Width"), info.width);
    addNumberItem(Info::tr("Height"), info.height);
    // The multiplication is done in double, so large sizes can't overflow an integer. The default
    // format keeps six significant digits: 4032 x 3024 becomes 12.1928.
    addItem(Info::tr("Dimension"), QString::number(double(info.width) * info.height / 1e6) + " Mpixels");
    addNumberItem(Info::tr("# of bits"), bits);
    // One bit per pixel is named Black&White whatever the colour model says.
    addItem(Info::tr("Color model"), bits == 1 ? "Black&White" : zovGetColorModelName(info.colorModel));
    if (image && image->colorsUsed)
        addNumberItem(Info::tr("Colors used"), image->colorsUsed);
    if (info.xDpi > 0)
        addItem(Info::tr("DPI"), QString("%1 x %2").arg(info.xDpi).arg(info.yDpi));
    addItem(Info::tr("Print size"), printSizeText(info, 1) + ", " + printSizeText(info, 0));
    addItem(Info::tr("Compression"), compressionText(info));
    if (info.formatIndex == knownFormatIndex(KnownFormat::Jpeg))
        addJpegRows(info);
    addNumberItem(Info::tr("Images/frames count"), info.imageCount);
    addItem(Info::tr("Origin"), originText(info.origin));
    // The comment of the loaded image wins over the one in the file info.
    const char *comment = image && image->comment ? image->comment : info.comment;
    addItem(Info::tr("Embedded comment"), decodeWithCodec(comment, MyThumbSettings::instance()->commentCodec));
}

void InfoPropertiesView::addJpegRows(const ZOV_FILEINFO &info)
{
    static const QStringList subsamplings = { "2x2,1x1,1x1", "2x1,1x1,1x1", "1x1,1x1,1x1", "1x2, 1x1, 1x1" };
    addItem(Info::tr("Progressive mode"), info.jpegFlags & ZOV_JPEG_PROGRESSIVE ? tr("Yes") : tr("No"));
    // The value is an index into the list: 1 gives "2x1,1x1,1x1". An index outside the list, such
    // as 7, falls back to the entry for no subsampling.
    addItem(Info::tr("Subsampling"), subsamplings.value(info.jpegSubsampling, subsamplings[2]));
    // An estimate of 5 or less gets no row.
    if (info.jpegQuality > 5)
        addNumberItem(Info::tr("Estimated quality"), info.jpegQuality);
}

void InfoPropertiesView::addExtraInfoGroup(const ZOV_FILEINFO &info)
{
    if (info.infoCount > 0)
        addGroup(ExtraInfoSlot, tr("Extra info"));
    for (int i = 0; i < info.infoCount; ++i) {
        const QString text = platform::textFromLocal(info.infoTexts[i]);
        // The text is cut at its first colon: "Lens: 50 mm" gives the name "Lens" and the value "
        // 50 mm". Without a colon the index is -1, the name becomes empty and the whole text is
        // the value.
        const int colon = text.indexOf(':');
        addItem(text.left(qMax(colon, 0)), text.mid(colon + 1));
    }
}

void InfoPropertiesView::addTextPairsGroup()
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(host->currentMetadata(), ZOV_BLOCK_TEXT_PAIRS);
    // The block starts with a count of four bytes; a shorter one could not even hold that, and the
    // size below would go negative.
    if (!block || !block->data || block->size < 4)
        return;
    // After the count come names and values in turn, each ended by a zero byte. The last zero
    // leaves an empty piece at the end of the list, which the halving below drops.
    const QByteArrayList texts
        = QByteArray(reinterpret_cast<const char *>(block->data) + 4, block->size - 4).split('\0');
    // The stored count is capped by the pairs that are really there: a count of 1000 with 5 pieces
    // gives 2. The comparison is made in 64 bits, so a huge count can't turn negative first.
    const int count = qMin<qint64>(qFromLittleEndian<quint32>(block->data), texts.size() / 2);
    addGroup(ExtraSlot, tr("Extra"));
    for (int i = 0; i < count; ++i)
        addItem(platform::textFromLocal(texts[2 * i]), platform::textFromLocal(texts[2 * i + 1]));
}

void InfoPropertiesView::addProfileGroup()
{
    const std::optional<IccProfileTexts> profile = readIccProfileTexts(host->currentMetadata(true));
    // Tested before addGroup, so that no title appears without a profile.
    if (!profile)
        return;
    addGroup(ExtraSlot, tr("Color Profile"));
    addItem(Info::tr("Description"), profile->description);
    addItem(Info::tr("Manufacturer"), profile->manufacturer);
    addItem(Info::tr("Model"), profile->model);
    addItem(Info::tr("Copyright"), profile->copyright);
}

void InfoPropertiesView::addMediaGroups(const ItemData &item)
{
    const uint type = item.fileTypeFlags();
    // MediaInfo is given a path, so an entry inside an archive ends here, as does a file that is
    // neither film nor sound.
    if (!(type & FileTypeManager::VideoOrAudio) || item.isArchiveEntry())
        return;
    const bool isVideo = type & FileTypeManager::Video;
    const MediaInfo media(item.filePath());
    // Generic because the tables differ in length and are passed as arrays.
    const auto addRows = [&](const auto &rows) {
        for (const MediaRow &row : rows) {
            // The strings have to be compared by content, as == would compare addresses. For sound
            // the frame rate is asked for as display text, for a film as the bare value.
            const bool withUnit = !isVideo && qstrcmp(row.parameter, "FrameRate") == 0;
            addItem(Info::tr(row.label), media.get(row.stream, withUnit ? "FrameRate/String" : row.parameter));
        }
    };

    if (isVideo) {
        addGroup(VideoSlot, tr("Video"));
        addRows(videoRows);
    }
    addGroup(AudioSlot, tr("Audio"));
    addRows(audioRows);
    // No group is started in between, so these rows continue the Audio group.
    if (!isVideo)
        addRows(albumRows);
}

#include "moc_infopropertiesview.cpp"
