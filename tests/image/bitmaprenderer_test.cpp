#include "image/display/bitmaprenderer.h"
#include "image/display/bitmapresizethread.h"
#include "tests/image/testimages.h"

#include <QColorSpace>
#include <lcms2.h>

using namespace testing;

static bool allNear(const QImage &a, const QImage &b, int tolerance)
{
    for (int y = 0; y < a.height() && a.size() == b.size(); ++y) {
        for (int x = 0; x < a.width(); ++x) {
            if (!isNear(a.pixel(x, y), b.pixel(x, y), tolerance))
                return false;
        }
    }
    return !a.isNull() && a.size() == b.size();
}

class BitmapRendererTest : public QObject {
    Q_OBJECT

private slots:
    void regionsArePartsOfTheWhole()
    {
        const BitmapRenderer renderer;
        for (const QImage &image :
            { noise(91, 67), noise(91, 67, QImage::Format_ARGB32), noise(91, 67, QImage::Format_Mono),
                noise(91, 67, QImage::Format_Grayscale8), noise(91, 67).convertToFormat(QImage::Format_Indexed8) }) {
            const Bitmap bitmap = Bitmap::fromImage(image);
            for (const QSize &target : { QSize(30, 22), QSize(200, 150), QSize(200, 20), QSize(90, 68) }) {
                const QRect whole(QPoint(), target);
                const QRect part(QPoint(7, 5), whole.bottomRight());
                for (const auto render : { &BitmapRenderer::renderSmooth, &BitmapRenderer::renderScaled }) {
                    const QImage all = (renderer.*render)(bitmap, nullptr, whole, target);
                    QCOMPARE(all.size(), target);
                    QCOMPARE((renderer.*render)(bitmap, nullptr, part, target), all.copy(part));
                }
            }
        }
    }

    void smoothScalingAverages()
    {
        const QImage image = noise(120, 90);
        const QImage third = BitmapRenderer().renderSmooth(Bitmap::fromImage(image), nullptr, image.rect(), { 40, 30 });
        QVERIFY(allNear(third, image.scaled(40, 30, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), 2));

        const Bitmap white(40001, 3, ZOV_RGB, 72, Qt::white);
        for (const QSize &target : { QSize(1, 1), QSize(333, 2), QSize(80000, 5) }) {
            const QRect end(qMax(0, target.width() - 50), 0, 50, 5);
            const QImage scaled = BitmapRenderer().renderSmooth(white, nullptr, end, target);
            QCOMPARE(scaled.pixel(scaled.width() - 1, scaled.height() - 1), qRgb(255, 255, 255));
        }
    }

    void appliesTheDisplaySettings()
    {
        const Bitmap color(2, 2, ZOV_RGB, 72, QColor(128, 10, 20));
        BitmapRenderer renderer;
        renderer.setGamma(2.2);
        QCOMPARE(qRed(renderer.render(color, nullptr, color.rect()).pixel(0, 0)), 186);
        renderer.setChannelMode(BitmapRenderer::Blue);
        QCOMPARE(renderer.render(color, nullptr, color.rect()).pixel(0, 0), qRgb(20, 20, 20));

        const Bitmap indexed(2, 2, ZOV_COLORS, 72, Qt::red);
        indexed.zovBitmap()->transparentIndex = 0;
        QCOMPARE(qAlpha(renderer.render(indexed, nullptr, indexed.rect()).pixel(0, 0)), 0);
        renderer.setUseTransparentIndex(false);
        QCOMPARE(qAlpha(renderer.render(indexed, nullptr, indexed.rect()).pixel(0, 0)), 255);
    }

    // At every zoom, and as in a copy whose profile has been worked in
    void greysAndPalettesAreShownThroughTheirProfile()
    {
        cmsToneCurve *const curve = cmsBuildGamma(nullptr, 1.8);
        const cmsHPROFILE grey = cmsCreateGrayProfile(cmsD50_xyY(), curve);
        cmsFreeToneCurve(curve);
        QByteArray greyProfile(4096, 0);
        cmsUInt32Number size = cmsUInt32Number(greyProfile.size());
        QVERIFY(cmsSaveProfileToMem(grey, greyProfile.data(), &size));
        cmsCloseProfile(grey);
        greyProfile.truncate(int(size));

        const struct {
            int type;
            QColor stored;
            QByteArray profile;
            QRgb shown;
        } cases[] = {
            { ZOV_GREY, QColor(100, 100, 100), greyProfile, qRgb(119, 119, 119) },
            { ZOV_GREY, QColor(100, 100, 100), QByteArray(), qRgb(100, 100, 100) },
            { ZOV_COLORS, QColor(110, 190, 60), QColorSpace(QColorSpace::AdobeRgb).iccProfile(), qRgb(28, 191, 39) },
        };
        for (const auto &c : cases) {
            const Bitmap bitmap(90, 90, c.type, 72, c.stored);
            if (!c.profile.isEmpty())
                zovSetMetadataBlock(
                    &bitmap.zovBitmap()->metadata, ZOV_BLOCK_ICC, c.profile.constData(), size_t(c.profile.size()));
            const ColorTransform transform = createDisplayTransform(bitmap);
            QCOMPARE(transform != nullptr, !c.profile.isEmpty());
            const BitmapRenderer renderer;
            const QRect whole = bitmap.rect();
            for (const QImage &image : { renderer.render(bitmap, transform, whole),
                     renderer.renderScaled(bitmap, transform, whole, { 40, 40 }),
                     renderer.renderSmooth(bitmap, transform, whole, { 140, 140 }),
                     BitmapResizeThread().finish(
                         bitmap, transform, whole, { 40, 40 }, BitmapResizeThread::Lanczos3, false) })
                QVERIFY2(isNear(image.pixel(9, 9), c.shown, 1), qPrintable(image.pixelColor(9, 9).name()));
            deleteDisplayTransform(transform);
        }
    }

    void bandsJoinWithoutSeams()
    {
        const BitmapResizeThread resizer;
        for (const QImage::Format format : { QImage::Format_RGB32, QImage::Format_Grayscale8 }) {
            const Bitmap bitmap = Bitmap::fromImage(noise(1600, 1501, format));
            for (const QSize &target : { QSize(499, 467), QSize(1700, 1613) }) {
                const auto resize = [&] {
                    return resizer.finish(bitmap, nullptr, bitmap.rect(), target, BitmapResizeThread::Lanczos4, false);
                };
                const QImage inBands = resize();
                zovSetParallel(false);
                const QImage inOne = resize();
                zovSetParallel(true);
                QVERIFY(allNear(inBands, inOne, 1));
            }
        }
    }

    void softEdgesKeepTheirColor()
    {
        QImage image(64, 64, QImage::Format_ARGB32);
        image.fill(qRgba(0, 255, 0, 0));
        for (int y = 0; y < 64; ++y)
            std::fill_n(reinterpret_cast<QRgb *>(image.scanLine(y)), 31, qRgba(255, 0, 0, 255));
        const QImage resized = BitmapResizeThread().finish(
            Bitmap::fromImage(image), nullptr, image.rect(), { 25, 25 }, BitmapResizeThread::Lanczos3, false);
        for (int x = 0; x < 25; ++x) {
            const QRgb pixel = resized.pixel(x, 12);
            QVERIFY(qGreen(pixel) == 0 && (qAlpha(pixel) < 16 || qRed(pixel) > 230));
        }
        QCOMPARE(resized.pixel(24, 12), qRgba(0, 0, 0, 0));
    }

    void theNewestRequestIsAnswered()
    {
        BitmapResizeThread resizer;
        int answered = 0;
        QImage result;
        connect(&resizer, &BitmapResizeThread::imageResized, this, [&](const QImage &image, int id) {
            answered = id;
            result = image;
        });
        const Bitmap indexed(300, 200, ZOV_COLORS, 72, Qt::red);
        resizer.set(indexed, nullptr, 100, 60, BitmapResizeThread::Bicubic, 1, false);
        resizer.set(indexed, nullptr, 30, 20, BitmapResizeThread::Bicubic, 2, false);
        QTRY_COMPARE(answered, 2);
        QCOMPARE(result.size(), QSize(30, 20));
        QCOMPARE(result.pixel(5, 5), qRgb(255, 0, 0));
    }
};

TEST_CLASS(BitmapRendererTest)
#include "bitmaprenderer_test.moc"
