// Walks through folders of pictures as a user would: the thumbnails, each file in the preview with every page of
// the info pane, each file in a viewer. What the image library reads must be shown in all three, and alike.
//
// The test takes the folders of tests/read. With VISTORIA_WALK set it takes those of VISTORIA_SAMPLES whose names match
// that regular expression ("." for all). Each folder is copied first.
#include "browser/browserwindow.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tests/support/mainwindow.h"
#include "tests/support/testing.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewoverlays.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QDirIterator>
#include <QDockWidget>
#include <QRegularExpression>
#include <QTreeWidget>

static constexpr int longestLoadMs = 120000;

// Samples whose thumbnail is rightly another picture than the viewer's.
static const QStringList oddThumbnails = {
    // The thumbnail in the file is that of a photo which a placeholder has replaced.
    "metadata/exiv2-bug1062.jpg", "metadata/exiv2-bug1202.jpg", "metadata/exiv2-bug447.jpg",
    "metadata/exiv2-nikon-d70.jpg", "metadata/exiv2-olympus-c8080wz.jpg", "metadata/exiv2-sigma-d10.jpg",
    "metadata/smiley2.jpg", "craw/Panasonic.rw2", "metadata/Panasonic.rw2",
    // Only the thumbnail in the file has the layers merged, the second ink, or is undamaged.
    "psd/jugware-icon.psd", "psd/psd_123_nomaxcompat.psd", "psd/duotone-color.psd", "psd/corrupt_20260312a.psd",
    // A line of text that shrinks to one row of pixels.
    "mng/T01SCRL.mng"
};

// The film player's search for a sound device loses a few bytes.
extern "C" [[gnu::visibility("default")]] const char *__lsan_default_suppressions()
{
    return "leak:libSDL2";
}

static bool isLongWalk()
{
    return !qEnvironmentVariableIsEmpty("VISTORIA_WALK");
}

// Upright; invalid when the library does not read the file.
static QSize sizeByLibrary(const QString &path)
{
    ZovScopedBitmap bitmap;
    ZovFileInfo file;
    const LoadParams params = LoadParams::forViewer(path);
    if (zovLoadBitmap(QFile::encodeName(path), &bitmap, &params.zovParams, &file.info))
        return {};
    const int orientation = file.info.flags & ZOV_INFO_ORIENTATION_APPLIED ? 1 : ZOV::orientationTag(bitmap.metadata);
    const QSize size(bitmap.width, bitmap.height);
    return orientation >= 5 && orientation <= 8 ? size.transposed() : size;
}

static QString textOf(const QSize &size)
{
    return QString("%1 x %2").arg(size.width()).arg(size.height());
}

// As it is painted, without the panels that float over it.
static QImage pictureIn(MyBitmapView *view)
{
    QImage screen(view->size(), QImage::Format_RGB32);
    view->render(&screen, QPoint(), QRegion(), QWidget::DrawWindowBackground);
    return screen.copy(QRect(-view->scrollPosition(), view->displaySize()));
}

static QImage blurred(const QImage &picture)
{
    QImage onWhite(picture.size(), QImage::Format_RGB32);
    onWhite.fill(Qt::white);
    QPainter(&onWhite).drawImage(0, 0, picture);
    return onWhite.scaled(4, 4, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// The mean over all channels, of 255. Scaling hardly counts; a wrong turn or wrong colours do.
static int distance(const QImage &one, const QImage &other)
{
    const QImage a = blurred(one), b = blurred(other);
    int sum = 0;
    for (int i = 0; i < a.sizeInBytes(); ++i)
        sum += qAbs(a.constBits()[i] - b.constBits()[i]);
    return sum / (3 * a.width() * a.height());
}

static bool haveSameShape(const QSize &thumbnail, const QSize &picture)
{
    const QSize fitted = picture.scaled(thumbnail + QSize(1, 1), Qt::KeepAspectRatio);
    const QSize gap = thumbnail - fitted;
    return gap.width() <= 1 + thumbnail.width() / 16 && gap.height() <= 1 + thumbnail.height() / 16;
}

class SampleWalkTest : public MainWindowTestBase {
    Q_OBJECT

    struct Seen {
        QSize size; // by the library
        QImage thumbnail;
    };

    QTemporaryDir copies;
    QMap<QString, Seen> seen; // by path
    QStringList messages;
    int faults = 0;

    ItemModel *list() const { return pages->browser()->thumbView()->model(); }

    QString nameOf(const QString &path) const { return QDir(copies.path()).relativeFilePath(path); }

    void complain(const QString &path, const QString &fault)
    {
        qWarning("%s: %s", qPrintable(nameOf(path)), qPrintable(fault));
        ++faults;
    }

    void checkShown(const QString &path, const QString &place, const MyView *view)
    {
        const QSize wanted = seen[path].size;
        const MyBitmapView *image = view->bitmapView();
        if (!wanted.isValid())
            return;
        if (!image->hasImage() || image->isReduced() || view->fileName() != path)
            complain(path, place + " does not show it");
        else if (image->imageSize() != wanted)
            complain(path, place + " shows " + textOf(image->imageSize()) + " for " + textOf(wanted));
    }

    void lookAtThumbnails(const QString &folder)
    {
        pages->browse(folder);
        const auto allLoaded = [&] {
            const ItemModel::Items &items = list()->visibleItems();
            return list()->pathname() == folder + '/'
                && std::all_of(items.begin(), items.end(), std::mem_fn(&ItemData::isThumbnailLoaded));
        };
        QVERIFY(QTest::qWaitFor(allLoaded, longestLoadMs));
        for (auto file = seen.begin(); file != seen.end(); ++file) {
            const ItemData *item = list()->itemAt(list()->findRow(file.key()));
            if (item && item->thumbnail())
                file->thumbnail = *item->thumbnail();
            if (file->size.isValid() && file->thumbnail.isNull())
                complain(file.key(), item ? "no thumbnail" : "not in the list");
        }
    }

    void lookAtPreview(const QString &path)
    {
        PreviewInfo *pane = pages->browser()->previewInfo();
        if (!pages->browser()->thumbView()->selectionModel()->setCurrentFilename(path))
            return;
        const auto arrived
            = [&] { return pane->shownFile() && pane->shownFile()->filePath() == path && !pane->view()->isLoading(); };
        QVERIFY2(QTest::qWaitFor(arrived, longestLoadMs), qPrintable(path));
        checkShown(path, "the preview", pane->view());
        auto *info = pane->findChild<QTabWidget *>();
        for (int page = info->count() - 1; page >= 0; --page) {
            info->setCurrentIndex(page);
            // This page is filled by another program, which is too slow for the short walk.
            if (info->tabText(page) == "ExifTool" && isLongWalk()) {
                const auto *tree = info->currentWidget()->findChild<QTreeWidget *>();
                QVERIFY2(
                    QTest::qWaitFor([&] { return tree->topLevelItemCount() > 0; }, longestLoadMs), qPrintable(path));
            }
            pane->repaint();
        }
    }

    void lookAtViewer(BaseViewWindow *viewer, const QString &path)
    {
        messages.clear();
        viewer->open(path);
        MyView *view = viewer->view();
        const auto answered = [&] { return !view->isLoading() && (view->hasVisibleContent() || !messages.isEmpty()); };
        QVERIFY2(QTest::qWaitFor(answered, longestLoadMs), qPrintable(path));
        QCoreApplication::processEvents();
        viewer->repaint();
        checkShown(path, "the viewer", view);
        if (view->hasImage())
            compareWithThumbnail(path, view->bitmapView());
    }

    void compareWithThumbnail(const QString &path, MyBitmapView *view)
    {
        const QImage &thumbnail = seen[path].thumbnail;
        if (thumbnail.isNull() || oddThumbnails.contains(nameOf(path)))
            return;
        const QImage picture = pictureIn(view);
        // The thumbnail of a long strip has hardly more than one row of pixels, which mixes all that the picture shows.
        const bool comparable = qMin(thumbnail.width(), thumbnail.height()) >= 4;
        if (!haveSameShape(thumbnail.size(), picture.size()))
            complain(path, "a thumbnail of " + textOf(thumbnail.size()) + " for " + textOf(picture.size()));
        else if (const int off = distance(thumbnail, picture); off > 16 && comparable && !view->hasAnimation())
            complain(path, QString("the thumbnail is %1 off the viewer's picture").arg(off));
    }

    // Out from behind the info pane, since hidden docks are not filled.
    void showDock(const QString &title)
    {
        for (QDockWidget *dock : pages->browser()->findChildren<QDockWidget *>()) {
            if (dock->windowTitle() == title) {
                qobject_cast<QMainWindow *>(dock->parentWidget())->addDockWidget(Qt::RightDockWidgetArea, dock);
                return dock->show();
            }
        }
        QFAIL(qPrintable("no dock " + title));
    }

private slots:
    void initTestCase()
    {
        startServices();
        FileViewSettings &files = MyThumbSettings::instance()->view;
        files.customFilter &= ~FileViewSettings::Excluded;
        files.thumbnailFilter = files.customFilter;
        LoadOptions::instance()->ICOIn32bits = true; // as in thumbnails
        ViewSettings::instance()->checkerColor2 = Qt::white;
        openWindow();
        window->resize(1500, 950);
        pages->browse(copies.path());
        QVERIFY(QTest::qWaitFor([this] { return list()->pathname() == copies.path() + '/'; }, longestLoadMs));
        pages->browser()->previewInfo()->setVisibleTabs(0xFF);
        showDock("Metadata");
        showDock("Histogram");

        const auto dismiss = [this](QMessageBox *box) {
            messages.append(box->text());
            box->accept();
        };
        testing::whileShown<QMessageBox>(window.get(), dismiss, 10);
    }

    void cleanupTestCase()
    {
        window.reset();
        services.reset();
    }

    void walk_data()
    {
        QTest::addColumn<QString>("source");
        const QRegularExpression wanted(qEnvironmentVariable("VISTORIA_WALK"));
        const QDir root(isLongWalk() ? testing::samplesFolder() : testing::dataPath("read"));
        QVERIFY2(root.isAbsolute(), "VISTORIA_WALK needs the whole path of a folder in VISTORIA_SAMPLES");
        QStringList folders;
        for (QDirIterator entry(root.path(), QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
             entry.hasNext();)
            folders.append(root.relativeFilePath(entry.next()));
        folders.sort();
        for (const QString &name : folders.filter(wanted))
            QTest::newRow(name.toUtf8()) << root.filePath(name);
    }

    void walk()
    {
        QFETCH(QString, source);
        const QString folder = copies.filePath(QTest::currentDataTag());
        const testing::Contents content = testing::contentsOf(source);
        QVERIFY(QDir().mkpath(folder));
        for (auto file = content.begin(); file != content.end(); ++file)
            QVERIFY(testing::writeFile(folder + '/' + file.key(), *file));
        seen.clear();
        faults = 0;
        for (const QString &name : content.keys())
            seen[folder + '/' + name].size = sizeByLibrary(folder + '/' + name);

        lookAtThumbnails(folder);
        for (const QString &path : seen.keys())
            lookAtPreview(path);

        pages->openEmpty();
        BaseViewWindow *viewer = tabs->viewers().last();
        viewer->overlays()->setInfoVisible(true);
        viewer->bitmapView()->setHistogramVisible(true);
        for (const QString &path : seen.keys())
            lookAtViewer(viewer, path);
        pages->closePage(viewer);

        QVERIFY2(testing::contentsOf(folder) == content, "looking has changed the folder");
        QCOMPARE(faults, 0);
    }

    void foldersHaveThumbnailsToo()
    {
        seen.clear();
        lookAtThumbnails(copies.path());
        QVERIFY(list()->rowCount() > 0);
        for (const ItemData *folder : list()->visibleItems())
            QVERIFY2(folder->thumbnail(), qPrintable(folder->fileName()));
    }
};

TEST_CLASS(SampleWalkTest)
#include "samplewalk_test.moc"
