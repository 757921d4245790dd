/*
 * Condenses a file's EXIF data, colour profile and image size into short texts and paints them as
 * a grid of five by two cells with three lines of text below. CameraSummary::read() collects the
 * EXIF entries by tag through readExifValues() and then decides which of them are worth showing.
 * The widget keeps the finished summary, so painting does not go back to the metadata.
 * paintEvent() works out the grid and draws its lines, then hands the first cell to paintCells()
 * and the first text line to paintLines(), which step on from there.
 */
#include "views/info/summarywidget.h"

#include "core/displaytext.h"
#include "core/icons.h"
#include "image/zovfileinfo.h"
#include "metadata/exif/exiftext.h"
#include "metadata/exif/mylensid.h"
#include "metadata/icc/iccprofiletexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/text.h"
#include "widgets/theme/theme.h"

#include <QtEndian>

namespace {

enum Tag {
    Model = 272,
    ExposureTime = 33434,
    FNumber = 33437,
    ExposureProgram = 34850,
    IsoSpeed = 34855,
    ExposureBias = 37380,
    MeteringMode = 37383,
    Flash = 37385,
    FocalLength = 37386,
    LensModel = 42036,
};

// Both tables have the tag as their key; a later entry with the same tag replaces the earlier one.
struct ExifValues {
    QHash<int, QString> texts;
    QHash<int, int> numbers; // of the tags that are one SHORT
    QString lensName;
};

} // namespace

static constexpr QChar dash(0x2014);
static constexpr int columns = 5;

static ExifValues readExifValues(const ZOV_METADATA_BLOCK *metadata)
{
    ExifValues values;
    const ParsedExif exif = parseExif(metadata);
    for (int i = 0; exif && i < exif->count; ++i) {
        const ZOV_EXIF_DIRECTORY &directory = exif->directories[i];
        for (int j = 0; j < directory.count; ++j) {
            const ZOV_EXIF_ENTRY &entry = directory.entries[j];
            if (!entry.value)
                continue;
            // The lookup uses the camera model read so far, so it needs the main directory to come
            // before the maker notes. If it finds no name, the one from an earlier entry stays.
            if (directory.kind == ZOV_IFD_MAKER_NOTES && qstricmp(entry.label, "LensID") == 0) {
                values.lensName
                    = MyLensID::instance()->lensNames(values.texts.value(Model), entry.value).value(0, values.lensName);
            } else if (directory.kind == ZOV_IFD_EXIF || (directory.kind == ZOV_IFD_MAIN && entry.tag == Model)) {
                // Of the main directory only the model is taken, and other directories are left
                // out, so that their entries can't replace those of the photo itself.
                values.texts.insert(entry.tag, platform::textFromLocal(entry.value));
                // Data of two bytes is exactly one SHORT. It is still in the byte order of the
                // file: 00 02 is 2 in big-endian order but would be 512 in the other.
                if (entry.type == ZOV_TAG_SHORT && entry.size == 2 && entry.data) {
                    values.numbers.insert(entry.tag,
                        exif->bigEndian ? qFromBigEndian<quint16>(entry.data) : qFromLittleEndian<quint16>(entry.data));
                }
            }
        }
    }
    return values;
}

CameraSummary CameraSummary::read(const ZovFileInfo &info, bool raw, const ZOV_METADATA_BLOCK *metadata)
{
    static const QHash<int, QString> programs
        = { { 1, "M" }, { 2, "P" }, { 3, "Av" }, { 4, "Tv" }, { 9, "B" }, { 11, "CE" } };

    const ExifValues exif = readExifValues(metadata);
    const auto text = [&](bool wanted, int tag, const QString &pattern) {
        const QString value = exif.texts.value(tag);
        // A text needs three things to be shown: its group is wanted, the tag has a value, and
        // that value doesn't mean "unknown".
        return wanted && !value.isEmpty() && !isUnknownExifSetting(tag, value) ? pattern.arg(value) : dash;
    };
    // A file with neither exposure time nor aperture gets dashes for these and ISO, whatever else
    // it holds. Model, lens, focal length and bias are also accepted if the maker notes gave a
    // lens name; a file with nothing but a model shows a dash even for that.
    const bool exposed = exif.texts.contains(ExposureTime) || exif.texts.contains(FNumber);
    const bool fromCamera = exposed || !exif.lensName.isEmpty();

    CameraSummary summary;
    summary.exposure = text(exposed, ExposureTime, "%1s");
    summary.aperture = text(exposed, FNumber, QChar(0x192) + QString("/%1"));
    summary.iso = text(exposed, IsoSpeed, "ISO %1");
    summary.model = text(fromCamera, Model, "%1");
    summary.lensName = exif.lensName;
    summary.lensModel = text(fromCamera, LensModel, "%1");
    summary.focalLength = text(fromCamera, FocalLength, "%1 mm");
    summary.exposureBias = text(fromCamera, ExposureBias, "%1 eV");
    // A missing tag reads as 0, which has no entry in the table, so it ends as a dash just like an
    // unlisted program.
    summary.exposureProgram = programs.value(exif.numbers.value(ExposureProgram), dash);
    // The default is -1 because 0 is a real value: the flash did not fire.
    summary.flash = exif.numbers.value(Flash, -1);
    summary.metering = exif.numbers.value(MeteringMode, -1);

    double latitude, longitude;
    const QString profile = readIccProfileTexts(metadata).value_or(IccProfileTexts()).description;
    // Only whether there is a position matters here; the coordinates are not kept.
    summary.gps = readPosition(metadata, latitude, longitude);
    summary.colorProfile = profile.isEmpty() ? dash : profile;
    summary.mode = raw ? "RAW" : "RGB";
    summary.fileSize = formatFileSize(info.info.fileSize);
    summary.dimensions = QString("%1x%2").arg(info.info.width).arg(info.info.height);
    return summary;
}

QString CameraSummary::flashIcon() const
{
    if (flash < 0)
        return {};
    // Bit 0 tells whether the flash fired, bits 3 and 4 its mode, where 3 is automatic. 25 is
    // binary 11001, which gives "flash_on_auto"; 24 gives "flash_off_auto" and 16 plain
    // "flash_off".
    const bool fired = flash & 1, automatic = (flash >> 3 & 3) == 3;
    return QString(fired ? "flash_on" : "flash_off") + (automatic ? "_auto" : "");
}

QString CameraSummary::meteringIcon() const
{
    // The list starts at metering value 1, so 5 gives "metering_pattern", and 3 and 4 share the
    // spot icon. value() returns an empty string outside the list, which covers -1, 0 and 255.
    const QString name = QStringList{ "average", "center", "spot", "spot", "pattern", "partial" }.value(metering - 1);
    return name.isEmpty() ? name : "metering_" + name;
}

SummaryWidget::SummaryWidget(QWidget *parent)
    : QWidget(parent)
{
}

void SummaryWidget::setInfo(const ZovFileInfo &info, bool raw, const ZOV_METADATA_BLOCK *metadata)
{
    summary = CameraSummary::read(info, raw, metadata);
    hasInfo = true;
    update();
}

void SummaryWidget::clear()
{
    // The old summary stays in memory; the flag alone keeps it from being painted.
    hasInfo = false;
    update();
}

QSize SummaryWidget::sizeHint() const
{
    // Two rows of cells take four line heights and the texts below three. The 28 pixels are the
    // gaps that paintEvent() and paintLines() put between them, so a change there has to be made
    // here too.
    return QSize(columns * fontMetrics().horizontalAdvance(" ISO 6400 "), 7 * fontMetrics().height() + 28);
}

// Without its last lines the summary would tell neither camera nor size.
QSize SummaryWidget::minimumSizeHint() const
{
    return QSize(0, sizeHint().height());
}

void SummaryWidget::paintEvent(QPaintEvent *)
{
    if (!hasInfo)
        return;
    const int lineHeight = fontMetrics().height();
    const int cellWidth = (width() - 12) / columns;
    // Five cells and the four one-pixel lines between them. A width of 312 gives cells of 60, a
    // grid of 304 and a left edge of 4.
    const int gridWidth = columns * cellWidth + 4;
    const int left = (width() - gridWidth) / 2;
    // Has to agree with the steps in paintCells(). With a line height of 16 the lines lie at 4, 40
    // and 77; a cell is 36 high, so the second row starts at 41, just below the middle line.
    const int top = 4, middle = 2 * lineHeight + 8, bottom = 4 * lineHeight + 13;

    QPainter painter(this);
    const auto setGrey = [&](int level) { painter.setPen(QColor(level, level, level)); };
    setGrey(isDarkInterface() ? 70 : 185);
    for (int y : { top, middle, bottom })
        painter.drawLine(left, y, left + gridWidth, y);
    for (int column = 1; column < columns; ++column)
        painter.drawLine(left + column * (cellWidth + 1), top, left + column * (cellWidth + 1), bottom);

    // Switched on only after the grid, whose one-pixel lines would otherwise be at risk of
    // blurring.
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    setGrey(isDarkInterface() ? 228 : 25);
    paintCells(painter, QRect(left, top, cellWidth, 2 * lineHeight + 4));
    paintLines(painter, QRect(left, bottom + 3, columns * cellWidth - 8, lineHeight));
}

void SummaryWidget::paintCells(QPainter &painter, const QRect &firstCell) const
{
    // In a narrow dock the values get smaller rather than cut.
    const int needed = fontMetrics().horizontalAdvance("ISO 6400") + 2;
    QFont fitting = font();
    // A cell of 50 pixels where 70 are needed turns a 14-pixel font into 10, and 6 is the least.
    // The size comes from fontInfo() because font().pixelSize() is -1 for a font set in points.
    if (needed > firstCell.width())
        fitting.setPixelSize(qMax(6, fontInfo().pixelSize() * firstCell.width() / needed));
    painter.setFont(fitting);

    int number = 0;
    // Each call moves on by one cell, so the order of the calls below is the layout: number 7 is
    // column 2 of row 1. An icon without a name must therefore still use up its cell, which it
    // does by painting a dash.
    const auto nextCell = [&] {
        const int column = number % columns, row = number / columns;
        ++number;
        return firstCell.translated(column * (firstCell.width() + 1), row * (firstCell.height() + 1));
    };
    const auto text = [&](const QString &value) { painter.drawText(nextCell(), Qt::AlignCenter, value); };
    const auto icon = [&](const QString &name, int size) {
        if (name.isEmpty())
            return text(dash);
        const QRect square = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, QSize(size, size), nextCell());
        namedIcon("meta/" + name + ".png").paint(&painter, square);
    };

    for (const QString &value : { summary.iso, summary.aperture, summary.exposure, summary.exposureBias,
             summary.focalLength, summary.exposureProgram })
        text(value);
    icon(summary.flashIcon(), 18);
    icon(summary.meteringIcon(), 24);
    text(summary.mode);
    icon(summary.gps ? "gps" : "", 24);
    // paintLines() measures with the widget's own font, so it has to paint with it as well.
    painter.setFont(font());
}

void SummaryWidget::paintLines(QPainter &painter, QRect line) const
{
    const QPair<QString, QString> lines[] = { { summary.model, summary.dimensions },
        { summary.lensModel, summary.fileSize }, { QString(), summary.colorProfile } };
    for (const auto &[left, right] : lines) {
        // The right text is never cut; the left one gets what remains after a gap of 12 pixels. In
        // a line of 300 with 90 on the right, that is 198.
        const int room = line.width() - fontMetrics().horizontalAdvance(right) - 12;
        painter.drawText(line, Qt::AlignLeft, fontMetrics().elidedText(left, Qt::ElideRight, room));
        painter.drawText(line, Qt::AlignRight, right);
        line.translate(0, line.height() + 4);
    }
}

#include "moc_summarywidget.cpp"
