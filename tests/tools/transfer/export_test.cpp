// What an export makes of a picture, and what the dialog does with the file.
#include "core/knownformats.h"
#include "core/viewsettings.h"
#include "image/zovfrontend.h"
#include "libzov/core/storedtexts.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/phototags.h"
#include "tools/transfer/dlgexport.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFileDialog>
#include <QImageReader>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>

class ExportTest : public ModelTestBase {
    Q_OBJECT

    static Bitmap gradient(bool withAlpha)
    {
        QImage image(64, 48, withAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                image.setPixel(x, y, qRgba(4 * x, 5 * y, 128, withAlpha && x < 32 ? 0 : 255));
        }
        return Bitmap::fromImage(image);
    }

    QString exported(const Bitmap &image, const char *format, int colorMode, const BitmapPalette &palette = {}) const
    {
        ExportJob job;
        job.source = image;
        job.recipe.format = zovGetFormatIndexByName(format);
        job.recipe.colorMode = colorMode;
        job.recipe.palette = palette;
        job.path = folder + "export." + zovGetFormatDefaultExtension(job.recipe.format);
        job.run();
        return job.status == ZOV_OK ? job.path : QString::number(job.status);
    }

    // Answers what the user was told. The first preview is there when `act` is called.
    QStringList run(const QString &file, const QString &target, const std::function<void(DlgExport *)> &act)
    {
        QStringList messages;
        QObject user;
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            messages.append(box->text());
            if (QAbstractButton *no = box->button(QMessageBox::No)) {
                // Then the user may choose another name.
                testing::whenShown<QFileDialog>(&user, [](QFileDialog *dialog) { dialog->reject(); });
                return no->click();
            }
            box->button(QMessageBox::Ok)->click();
        });
        testing::whenShown<QFileDialog>(&user, [&](QFileDialog *dialog) {
            dialog->selectFile(target);
            dialog->findChild<QLineEdit *>()->setText(target);
            QMetaObject::invokeMethod(dialog, "accept");
        });
        testing::whileShown<DlgExport>(&user, [&, acted = false](DlgExport *dialog) mutable {
            if (dialog->findChild<QLabel *>("lDLabel")->text().isEmpty() || std::exchange(acted, true))
                return;
            act(dialog);
            dialog->reject();
        });
        DlgExport dialog;
        dialog.init(folder + file);
        return messages;
    }

    static void pressExport(DlgExport *dialog) { dialog->findChild<QPushButton *>("pbSave")->click(); }

private slots:
    void initTestCase() { testing::startImageLibrary(); }
    void init() { reset(); }

    void keepsColorsAndMetadata_data()
    {
        QTest::addColumn<int>("colorMode");
        for (const char *format : { "jpeg", "jp2", "jpegxl", "png", "tiff", "webp", "heic" }) {
            if (zovFormatIsWritable(zovGetFormatIndexByName(format)))
                QTest::newRow(format) << int(TrueColor);
        }
        QTest::newRow("gif") << int(Colors256);
    }

    void keepsColorsAndMetadata()
    {
        QFETCH(int, colorMode);
        const QString photo = folder + "photo.jpg";
        QImage image(64, 48, QImage::Format_RGB32);
        image.fill(QColor(200, 60, 40));
        QVERIFY(image.save(photo, nullptr, 100));
        ExifTool::instance()->writeTags(photo,
            { "-ICC_Profile<=" + ZOV::adobeRgbProfilePath(), "-EXIF:Artist=Ann", "-XMP-dc:Title=Sea",
                "-EXIF:Orientation#=6" },
            false, false);
        Bitmap source, result;
        QCOMPARE(source.load(photo, LoadParams::forViewer(photo), nullptr), int(ZOV_OK));
        const QColor before = source.toSrgb().toImage().pixelColor(20, 30);
        QVERIFY(qAbs(before.red() - 200) > 15);

        const QString path = exported(source, QTest::currentDataTag(), colorMode);
        QCOMPARE(result.load(path), int(ZOV_OK));
        QCOMPARE(result.size(), source.size());
        const QColor after = result.toSrgb().toImage().pixelColor(20, 30);
        QVERIFY2(qAbs(after.red() - before.red()) < 8 && qAbs(after.green() - before.green()) < 8,
            qPrintable(after.name() + " for " + before.name()));
        const QByteArray tags = ExifTool::instance()->run(path, { "-s3", "-Artist", "-Title" });
        if (zovFormatStores(zovGetFormatIndexByName(QTest::currentDataTag()), ZOV_BLOCK_EXIF))
            QCOMPARE(tags.simplified(), QByteArray("Ann Sea"));
    }

    void theCommentGoesWithTheLastOfTheOthers()
    {
        Bitmap source = gradient(false);
        source.zovBitmap()->comment = strdup("by Ann");
        ExportJob job;
        job.source = source;
        job.recipe.format = zovGetFormatIndexByName("jpeg");
        job.path = folder + "export.jpg";
        for (const bool keepsIptc : { true, false }) {
            job.recipe.options.keepEXIF = job.recipe.options.keepXMP = false;
            job.recipe.options.keepIPTC = keepsIptc;
            job.run();
            QCOMPARE(job.status, int(ZOV_OK));
            QCOMPARE(testing::readFile(job.path).contains("by Ann"), keepsIptc);
        }
        QCOMPARE(source.comment(), "by Ann");
    }

    void reducesColors()
    {
        const struct {
            const char *format;
            int mode;
            int colors;
        } cases[] = { { "gif", Colors8, 8 }, { "png", Colors64, 64 }, { "png", BlackAndWhite, 2 } };
        for (const auto &c : cases) {
            Bitmap result;
            QCOMPARE(result.load(exported(gradient(false), c.format, c.mode)), int(ZOV_OK));
            const QImage image = result.toImage().convertToFormat(QImage::Format_RGB32);
            QSet<QRgb> colors;
            for (int y = 0; y < image.height(); ++y) {
                for (int x = 0; x < image.width(); ++x)
                    colors.insert(image.pixel(x, y));
            }
            QVERIFY2(
                colors.size() > c.colors / 2 && colors.size() <= c.colors, qPrintable(QString::number(colors.size())));
        }
        // What hides below transparent pixels stays hidden.
        Bitmap flat, clear;
        QCOMPARE(flat.load(exported(gradient(true), "jpeg", TrueColor)), int(ZOV_OK));
        QVERIFY(flat.toImage().pixelColor(5, 5).lightness() > 250);
        QCOMPARE(clear.load(exported(gradient(true), "png", TrueColor)), int(ZOV_OK));
        QCOMPARE(clear.toImage().pixelColor(5, 5).alpha(), 0);
        // A palette has room for one transparent colour.
        for (const auto &c : { std::make_pair("gif", Colors256), std::make_pair("png", Colors8) }) {
            const QImage logo(exported(gradient(true), c.first, c.second));
            QCOMPARE(logo.pixelColor(5, 5).alpha(), 0);
            QCOMPARE(logo.pixelColor(40, 5).alpha(), 255);
        }
    }

    void writesTheEditedPalette()
    {
        BitmapPalette palette;
        palette.colorCount = 8;
        std::fill(std::begin(palette.green), std::end(palette.green), 200);
        Bitmap result;
        QCOMPARE(result.load(exported(gradient(false), "gif", Colors8, palette)), int(ZOV_OK));
        QCOMPARE(result.toImage().pixelColor(5, 5), QColor(0, 200, 0));
        QCOMPARE(result.load(exported(gradient(false), "gif", Colors16, palette)), int(ZOV_OK));
        QVERIFY(result.toImage().pixelColor(60, 5) != QColor(0, 200, 0));
    }

    void savesWhatThePreviewShows()
    {
        makePicture("photo.png", 320, 200);
        QString size;
        QCOMPARE(run("photo.png", folder + "result.jpg",
                     [&](DlgExport *dialog) {
                         dialog->findChild<QTabWidget *>("tabWidget")->setCurrentIndex(1);
                         pressExport(dialog);
                         QVERIFY(!dialog->isVisible());
                         QCOMPARE(dialog->exportedFile(), folder + "result.jpg");
                     }),
            QStringList());
        QCOMPARE(QImageReader(folder + "result.jpg").format(), QByteArray("jpeg"));
        QCOMPARE(onDisk(), "photo.png result.jpg");
    }

    void asksAboutPagesAndTellsOfFailures()
    {
        makePicture("photo.png", 32, 20);
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = zovGetFormatIndexByName("tiff");
        void *writer = ZOV::beginMultiPage(folder + "pages.tiff", platform::WriteAs::ownFile(), 2, &params);
        for (int i = 0; i < 2; ++i)
            QCOMPARE(ZOV::addPage(writer, gradient(false).zovBitmap(), &params), int(ZOV_OK));
        QCOMPARE(zovMultiPageEnd(writer), int(ZOV_OK));
        const QByteArray before = testing::readFile(folder + "pages.tiff");
        const auto stays = [](DlgExport *dialog) {
            pressExport(dialog);
            QVERIFY(dialog->isVisible());
        };
        const QStringList messages = run("photo.png", folder + "pages.tiff", stays);
        QCOMPARE(messages.size(), 1);
        QVERIFY2(messages[0].contains("further pages"), qPrintable(messages[0]));
        QCOMPARE(testing::readFile(folder + "pages.tiff"), before);
        QCOMPARE(run("none.png", folder + "x.png", stays), QStringList{ "This is not an image file" });
    }
};

TEST_CLASS(ExportTest)
#include "export_test.moc"
