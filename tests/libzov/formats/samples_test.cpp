// Other people's files, from the folder that VISTORIA_SAMPLES names. Its MANIFEST.tsv tells for
// each what independent tools made of it. Files of formats that nobody is to read only have to be
// survived; a format that is missing from the table otherwise is a fault.
#include "tests/libzov/qtpictures.h"
#include "tests/support/testing.h"

#include <QCryptographicHash>
#include <QDir>

using namespace qtpictures;
using Sample = QMap<QString, QString>;

// Lines "path<TAB>reason" of files where we differ from the manifest on purpose
static QMap<QString, QString> explainedSamples()
{
    QMap<QString, QString> reasons;
    for (const QString &line :
        QString(testing::readFile(testing::dataPath("libzov/formats/explained-samples.tsv"))).split('\n'))
        reasons.insert(line.section('\t', 0, 0), line.section('\t', 1));
    return reasons;
}

static QByteArray hashOf(const QImage &image)
{
    const auto bytes = QByteArray::fromRawData(reinterpret_cast<const char *>(image.constBits()), image.sizeInBytes());
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex();
}

static double distanceTo(const QString &referencePath, ZOV_BITMAP *bitmap)
{
    const QImage reference(referencePath);
    zovChangeColorDepth(bitmap, nullptr, ZOV_TO_RGBA);
    zovResize(bitmap, nullptr, reference.width(), reference.height(), ZOV_RESIZE_TRIANGLE);
    return difference(imageOf(*bitmap), reference).mean;
}

// The program itself draws these two.
static bool hasReader(const QString &format)
{
    return format == "svg" || format == "kra" || zovFormatExists(qPrintable(format));
}

// Empty when the file is as the manifest says.
static QString faultOf(const Sample &sample)
{
    const QDir folder(testing::samplesFolder());
    const QString check = sample["check"], format = sample["format"];
    const QSize size(sample["width"].toInt(), sample["height"].toInt());
    ZOV_LOAD_PARAMS params = loadParams();
    params.pcdBase = size.width() > 192 ? 2 : 0;
    if (sample["shows"].contains("grey, no header"))
        params.rawBitsPerPixel = 8;
    if (!size.isEmpty()) {
        params.rawWidth = size.width();
        params.rawHeight = size.height();
    }
    if (format.contains("yuv") || format.contains("uyvy") || format == "raw")
        params.formatIndex = zovGetFormatIndexByName(qPrintable(format));
    // As the tools were run that made the references
    params.pdfDpi = 40;
    params.hdrGamma = 1;
    params.rawBrightness = 1;
    params.rawSrgb = 1;
    params.rawCameraBalance = 0;
    params.rawColorMatrix = 1;
    ZovScopedBitmap bitmap;
    const int status = load(folder.filePath(sample["path"]), &bitmap, params);

    const bool readByProgram = format == "svg" || format == "kra";
    if (!hasReader(format) || readByProgram || check == "refused" || check == "tags")
        return {};
    if (status)
        return QString("%1 %2").arg(zovGetStatusText(status), zovGetLastLoadMessage());
    if (check == "open")
        return {};
    if (!size.isEmpty() && size != QSize(bitmap.width, bitmap.height))
        return QString("size %1 x %2").arg(bitmap.width).arg(bitmap.height);
    if (check != "near" && hashOf(imageOf(bitmap)) == sample["sha256_rgba8"])
        return {};
    const double distance = sample["ref"].isEmpty() ? 0 : distanceTo(folder.filePath(sample["ref"]), &bitmap);
    return check == "near" && distance < 8 ? QString() : QString("other pixels (%1), %2 off").arg(check).arg(distance);
}

class SamplesTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        if (!QFile::exists(testing::samplesFolder() + "/MANIFEST.tsv"))
            QSKIP("VISTORIA_SAMPLES names no folder of samples with a MANIFEST.tsv");
        zovInit(1, "");
    }

    void cleanupTestCase() { zovExit(); }

    void loads_data()
    {
        QTest::addColumn<Sample>("sample");
        QStringList lines
            = QString(testing::readFile(testing::samplesFolder() + "/MANIFEST.tsv")).split('\n', Qt::SkipEmptyParts);
        QVERIFY(lines.size() > 1);
        const QStringList columns = lines.takeFirst().split('\t');
        for (const QString &line : lines) {
            Sample sample;
            for (int column = 0; column < columns.size(); ++column)
                sample[columns[column]] = line.section('\t', column, column);
            QTest::newRow(sample["path"].toUtf8()) << sample;
        }
    }

    void loads()
    {
        QFETCH(Sample, sample);
        static const QMap<QString, QString> reasons = explainedSamples();
        const QString fault = faultOf(sample);
        static const QStringList foreignFormats = { "djvu", "jng", "media", "vtf", "xisf", "xmp" };
        if (foreignFormats.contains(sample["format"]))
            QSKIP("not one of our formats");
        QVERIFY2(hasReader(sample["format"]),
            qPrintable(QString("the format table has no row \"%1\"").arg(sample["format"])));
        const QString reason = reasons.value(sample["path"]);
        if (!reason.isEmpty() && !(reason.startsWith("newer libraries") && fault.isEmpty()))
            QEXPECT_FAIL("", qPrintable(reason), Continue);
        QVERIFY2(fault.isEmpty(), qPrintable(fault));
    }
};

TEST_CLASS(SamplesTest)
#include "samples_test.moc"
