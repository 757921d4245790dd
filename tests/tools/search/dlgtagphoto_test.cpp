#include "tests/catalog/catalogfixture.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"

#include "core/metadataupdateoptions.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "metadata/exiftool/exiftool.h"
#include "tools/search/faces/dlgtagphoto.h"
#include "tools/search/faces/tagentrymodel.h"

#include <QListView>
#include <QMessageBox>

using namespace testing;

static const char portrait[] = "/usr/share/matplotlib/mpl-data/sample_data/grace_hopper.jpg";

// The pixels as a camera stores them that was held as the EXIF value says.
static QImage asStored(const QImage &upright, int orientation)
{
    static const QTransform toStored[] = { {}, {}, { -1, 0, 0, 1, 0, 0 }, { -1, 0, 0, -1, 0, 0 }, { 1, 0, 0, -1, 0, 0 },
        { 0, 1, 1, 0, 0, 0 }, { 0, -1, 1, 0, 0, 0 }, { 0, -1, -1, 0, 0, 0 }, { 0, 1, -1, 0, 0, 0 } };
    return upright.transformed(toStored[orientation]);
}

class DlgTagPhotoTest : public QObject {
    Q_OBJECT

    const QTemporaryDir folder;
    int imageId = -1; // in the catalog

    // Runs the dialog on the folder's first file; `act` is called once its faces are there.
    void run(const std::function<void(DlgTagPhoto &, TagEntryModel &)> &act) const
    {
        ItemModel model;
        model.openFolder(folder.path() + '/', false);
        model.itemAt(0)->setImageId(imageId);
        QItemSelectionModel selection(&model);
        selection.select(model.index(0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
        DlgTagPhoto dialog;
        bool done = false;
        QObject scope;
        whileShown<DlgTagPhoto>(&scope, [&](DlgTagPhoto *shown) {
            if (done || !shown->findChild<QWidget *>("pbWrite")->isEnabled())
                return;
            done = true;
            act(*shown, *shown->findChild<TagEntryModel *>());
            shown->close();
        });
        dialog.execFor(SelectionSource(&selection));
        QVERIFY(done);
    }

    QByteArray tags(const QByteArrayList &wanted) const
    {
        return ExifTool::instance()
            ->run(folder.filePath("a.jpg"), QByteArrayList{ "-s3", "-n", "-m" } + wanted)
            .trimmed();
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        if (!QFile::exists(portrait))
            QSKIP("There is no portrait");
    }

    void namesAFace_data()
    {
        QTest::addColumn<int>("orientation");
        for (int orientation = 1; orientation <= 8; ++orientation)
            QTest::addRow("%d", orientation) << orientation;
    }

    void namesAFace()
    {
        QFETCH(int, orientation);
        const QImage upright(portrait);
        const QImage stored = asStored(upright, orientation);
        QVERIFY(writeJpeg(folder.filePath("a.jpg"), stored, orientation));

        // The nose, as the detector sees it in the shown picture.
        QPointF centre;
        run([&](DlgTagPhoto &dialog, TagEntryModel &faces) {
            QCOMPARE(faces.rowCount(), 1);
            centre = faces.entries()[0].region.rect.center();
            QVERIFY(QLineF(centre, { 0.525, 0.408 }).length() < 0.03);
            QCOMPARE(faces.entries()[0].face.size(), QSize(128, 128));
            faces.setData(faces.index(0), "Grace", Qt::EditRole);
            dialog.findChild<QPushButton *>("pbWrite")->click();
        });

        // Where another program finds it in the stored pixels, there is the same skin.
        const QByteArrayList place = tags({ "-RegionAreaX", "-RegionAreaY" }).split('\n');
        QCOMPARE(place.size(), 2);
        const QPoint there(int(place[0].toDouble() * stored.width()), int(place[1].toDouble() * stored.height()));
        const QPoint here(int(centre.x() * upright.width()), int(centre.y() * upright.height()));
        const QImage expected = asStored(upright.copy(here.x() - 20, here.y() - 20, 41, 41), orientation);
        const QImage found = stored.copy(there.x() - 20, there.y() - 20, 41, 41);
        qint64 difference = 0;
        for (int i = 0; i < 41 * 41; ++i)
            difference += qAbs(qGray(expected.pixel(i % 41, i / 41)) - qGray(found.pixel(i % 41, i / 41)));
        QVERIFY2(difference / (41 * 41) < 12, qPrintable(QString::number(difference / (41 * 41))));
        QCOMPARE(tags({ "-RegionName", "-RegionType", "-RegionAppliedToDimensionsW" }),
            "Grace\nFace\n" + QByteArray::number(stored.width()));

        run([&](DlgTagPhoto &, TagEntryModel &faces) {
            QCOMPARE(faces.rowCount(), 1);
            QCOMPARE(faces.entries()[0].region.name, QString("Grace"));
            QVERIFY(QLineF(faces.entries()[0].region.rect.center(), centre).length() < 0.001);
        });
    }

    // Each face is changed where it stands, in both lists; all else about them stays.
    void keepsWhatItDoesNotChange()
    {
        QVERIFY(quadrants(400, 300).save(folder.filePath("a.jpg")));
        tags({ "-overwrite_original",
            "-RegionInfo={AppliedToDimensions={W=400,H=300,Unit=pixel},RegionList=["
            "{Area={X=0.7,Y=0.4,W=0.2,H=0.2,Unit=normalized},Name=Ann,Type=Face},"
            "{Area={X=0.3,Y=0.4,W=0.2,H=0.2,Unit=normalized},Name=Rex,Type=Pet,Description=a dog,Rotation=0.5},"
            "{Area={X=0.1,Y=0.1,W=0,H=0,Unit=normalized},Type=Focus}]}",
            "-RegionInfoMP={Regions=[{Rectangle=0.2|, 0.3|, 0.2|, 0.2,PersonDisplayName=Rex,PersonEmailDigest=1},"
            "{Rectangle=0.6|, 0.3|, 0.2|, 0.2,PersonDisplayName=Ann},"
            "{Rectangle=0.45|, 0.8|, 0.1|, 0.1,PersonDisplayName=Bob}]}",
            "-XMP:Subject=dogs" });
        run([&](DlgTagPhoto &dialog, TagEntryModel &faces) {
            QCOMPARE(faces.rowCount(), 2);
            faces.setData(faces.index(1), "Max", Qt::EditRole);
            dialog.findChild<QListView *>()->setCurrentIndex(faces.index(0));
            dialog.findChild<QToolButton *>("tbRemove")->click();
            whenShown<QMessageBox>(&dialog, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
            dialog.findChild<QPushButton *>("pbWrite")->click();
        });
        QCOMPARE(tags({ "-RegionName", "-RegionType", "-RegionDescription", "-RegionRotation", "-Subject" }),
            "Max\nPet, Focus\na dog\n0.5\ndogs");
        QCOMPARE(tags({ "-RegionPersonDisplayName", "-RegionPersonEmailDigest" }), "Max, Bob\n1");

        run([&](DlgTagPhoto &dialog, TagEntryModel &) {
            dialog.findChild<QListView *>()->selectAll();
            dialog.findChild<QToolButton *>("tbRemove")->click();
            whenShown<QMessageBox>(&dialog, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
            dialog.findChild<QPushButton *>("pbWrite")->click();
        });
        QCOMPARE(tags({ "-RegionName", "-RegionPersonDisplayName", "-RegionType", "-Subject" }), "Bob\nFocus\ndogs");
    }

    void namedPeopleAreFoundInTheCatalog()
    {
        const CatalogFixture catalog;
        QVERIFY(quadrants(400, 300).save(folder.filePath("a.jpg")));
        tags({ "-overwrite_original",
            "-RegionInfo={AppliedToDimensions={W=400,H=300,Unit=pixel},RegionList=["
            "{Area={X=0.3,Y=0.4,W=0.2,H=0.2,Unit=normalized},Name=Ann,Type=Face}]}" });
        imageId = catalog.rate(folder.filePath("a.jpg"), 1);
        for (const char *name : { "Max", "" }) {
            run([&](DlgTagPhoto &dialog, TagEntryModel &faces) {
                faces.setData(faces.index(0), name, Qt::EditRole);
                whenShown<QMessageBox>(&dialog, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
                dialog.findChild<QPushButton *>("pbWrite")->click();
            });
            QCOMPARE(catalog.db->getImageProp(imageId, CDB::personNames).join(','), name);
        }
        imageId = -1;
    }

    void aSearchAdds()
    {
        QVERIFY(QImage(portrait).save(folder.filePath("a.jpg")));
        tags({ "-overwrite_original",
            "-RegionInfo={AppliedToDimensions={W=512,H=600,Unit=pixel},RegionList=["
            "{Area={X=0.1,Y=0.1,W=0.1,H=0.1,Unit=normalized},Name=Rex,Type=Pet},"
            "{Area={X=0.5,Y=0.68,W=0.9,H=0.62,Unit=normalized},Name=Ann,Type=Face}]}" });
        run([&](DlgTagPhoto &dialog, TagEntryModel &faces) {
            whenShown<QMessageBox>(&dialog, [](QMessageBox *box) { box->button(QMessageBox::No)->click(); });
            for (int time = 0; time < 2; ++time) {
                QSignalSpy found(&faces, &QAbstractItemModel::modelReset);
                dialog.findChild<QToolButton *>("tbSearch")->click();
                QVERIFY(found.wait(testing::patienceMs));
                QCOMPARE(faces.rowCount(), 3);
            }
            QCOMPARE(faces.entries()[0].region.name + faces.entries()[1].region.name, QString("RexAnn"));
        });
    }

    void aSearchThatFindsNothingSaysSo()
    {
        QVERIFY(writeJpeg(folder.filePath("a.jpg"), quadrants(400, 300), 1));
        QObject scope;
        QStringList texts;
        whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            texts.append(box->text());
            box->reject();
        });
        run([&](DlgTagPhoto &dialog, TagEntryModel &faces) {
            QSignalSpy found(&faces, &QAbstractItemModel::modelReset);
            dialog.findChild<QToolButton *>("tbSearch")->click();
            QVERIFY(found.wait(testing::patienceMs));
            QCOMPARE(faces.rowCount(), 0);
        });
        QCOMPARE(texts, QStringList("The search found no face."));
    }

    // Only ExifTool may write into camera raw files.
    void writesIntoRawFiles()
    {
        const QTemporaryDir raws;
        const QString path = raws.filePath("a.dng");
        QCOMPARE(Bitmap::fromImage(quadrants(400, 300)).save(path, zovGetFormatIndexByName("tiff")), 0);
        const auto regionsAfter = [&](const QList<FaceChange> &changes) {
            ItemModel model;
            model.openFolder(raws.path() + '/', false);
            ItemProcess::writeFaces(&model, { 0 }, changes, { 400, 300 });
            return ExifTool::instance()->run(path, { "-s3", "-n", "-RegionName", "-RegionAreaX" }).trimmed();
        };
        QList<FaceChange> people;
        for (int i = 0; i < 11; ++i)
            people.append(FaceChange{ {}, { 0, { 0.01 * i, 0.1, 0.2, 0.2 }, QString(QChar('a' + i)) } });
        QCOMPARE(regionsAfter(people),
            "a, b, c, d, e, f, g, h, i, j, k\n0.1, 0.11, 0.12, 0.13, 0.14, 0.15, 0.16, 0.17, 0.18, 0.19, 0.2");
        for (FaceChange &face : people)
            face = { face.now, {} };
        const FaceChange kept = people.takeAt(2);
        QCOMPARE(regionsAfter(people), "c\n0.12");
        QCOMPARE(regionsAfter({ kept }), "");
    }

    void remembersNames()
    {
        const QString path = folder.filePath("names.ini");
        QVERIFY(writeFile(path, "Zo\u00eb\nanna\n"));
        TagEntryModel faces;
        faces.setEntries({ {}, {} });
        {
            TagEntryDelegate delegate;
            delegate.loadHistory(path);
            QCOMPARE(delegate.history(), (QStringList{ "anna", "Zo\u00eb" }));
            for (const char *name : { "Bob", "Anna", "", "Bob" }) {
                QLineEdit edit(name);
                delegate.setModelData(&edit, &faces, faces.index(0));
            }
        }
        QCOMPARE(readFile(path), QByteArray("Bob\nAnna\nanna\nZo\u00eb\n"));
        QCOMPARE(faces.index(0).data().toString(), QString("Bob"));
        QCOMPARE(faces.index(1).data().toString(), QString("Enter a name"));
    }
};

TEST_CLASS(DlgTagPhotoTest)
#include "dlgtagphoto_test.moc"
