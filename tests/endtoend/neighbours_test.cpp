// The program among others: photos go by the mouse to another one and back, as with a file manager, and the screen is
// captured.
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

#include <QImage>
#include <QPixmap>
#include <QScreen>
#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusObjectPath>
#include <QtDBus/QDBusVariant>
#include <QtDBus/QDBusVirtualObject>

using namespace testing;

// Takes the pictures on a Wayland desktop, where no program may look at the others.
class DesktopPortal : public QDBusVirtualObject {
public:
    explicit DesktopPortal(const QString &picture)
        : picture(picture)
    {
        QDBusConnection bus = QDBusConnection::sessionBus();
        bus.registerVirtualObject("/org/freedesktop/portal/desktop", this, QDBusConnection::SubPath);
        bus.registerService("org.freedesktop.portal.Desktop");
    }

    QString introspect(const QString &) const override { return {}; }

    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override
    {
        if (call.member() != "Screenshot")
            return bus.send(call.createReply(QVariant::fromValue(QDBusVariant(2u)))); // its version
        const QVariantMap options = qdbus_cast<QVariantMap>(call.arguments().last());
        const QString path = "/org/freedesktop/portal/desktop/request/" + call.service().mid(1).replace('.', '_') + '/'
            + options["handle_token"].toString();
        QGuiApplication::primaryScreen()->grabWindow(0).save(picture);
        QDBusMessage response = QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response");
        response << 0u << QVariantMap{ { "uri", QUrl::fromLocalFile(picture).toString() } };
        return bus.send(call.createReply(QVariant::fromValue(QDBusObjectPath(path)))) && bus.send(response);
    }

private:
    const QString picture;
};

class NeighboursTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ProgramHome> home;

    // Fills a half of the screen.
    bool openAt(int left, const QString &folder) const
    {
        home->start({ "." }, folder);
        if (!activeWindowIs('/' + folder + browserTitle))
            return false;
        placeActiveWindow({ left, 0, 800, 950 });
        return true;
    }

    // Where the lists have no photo.
    const QPoint inPhotos{ 750, 500 }, inBest{ 1550, 500 };

    bool dragsRedPhoto(const QPoint &target, const QString &folder) const
    {
        return repeatUntil([&] { dragToOtherProgram(patchesOf(red).value(0).center(), target); },
            [&] { return QFile::exists(home->filePath(folder) + "/a.png"); });
    }

    bool folderHolds(const QString &folder, const QStringList &names) const
    {
        return testing::folderHolds(home->filePath(folder), names);
    }

private slots:
    void init() { home = std::make_unique<ProgramHome>(programPath("vistoria")); }
    void cleanup() { home.reset(); }

    void photosGoThereAndBack()
    {
        QVERIFY(QDir(home->filePath("")).mkdir("best") && makePhotos(home->filePath("photos"), "png"));
        QVERIFY(openAt(0, "photos") && hasThumbnails({ red, green, violet }));
        QVERIFY(openAt(800, "best"));

        QVERIFY(dragsRedPhoto(inBest, "best"));
        QVERIFY(folderHolds("best", { "a.png" }) && folderHolds("photos", { "b.png", "c.png" }));
        QVERIFY(eventually([&] { return patchesOf(red).value(0).left() > inPhotos.x(); }));
        QVERIFY(dragsRedPhoto(inPhotos, "photos"));
        QVERIFY(folderHolds("best", {}) && folderHolds("photos", { "a.png", "b.png", "c.png" }));
    }

    void capturesTheScreen()
    {
        QVERIFY(makePhotos(home->filePath("photos"), "png"));
        home->start({ "a.png" });
        QVERIFY(viewerShows(red));
        const DesktopPortal portal(home->filePath("taken.png"));
        QProcess *capture = home->start({ "-capture=desktop," + home->filePath("capture.png") });
        QVERIFY(eventually([&] { return capture->state() == QProcess::NotRunning; }));
        QCOMPARE(capture->exitCode(), 0);
        const QImage picture(home->filePath("capture.png"));
        QCOMPARE(picture.size(), QSize(1600, 1000));
        QCOMPARE(picture.pixelColor(patchesOf(red).value(0).center()), red);
    }
};

TEST_CLASS(NeighboursTest)
#include "neighbours_test.moc"
