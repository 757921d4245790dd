#include "app/windowplace.h"
#include "core/appsettings.h"
#include "tests/support/testing.h"

#include <QScreen>
#include <QSignalSpy>
#include <QtEndian>

// As QWidget::saveGeometry() gives it on a screen of that width.
static QByteArray geometryOf(const QSize &size, bool maximized, qint32 screenWidth)
{
    QWidget window;
    window.resize(size);
    if (maximized)
        window.setWindowState(Qt::WindowMaximized);
    QByteArray geometry = window.saveGeometry();
    QByteArray normal;
    QDataStream stream(&normal, QIODevice::WriteOnly);
    stream << QRect(QPoint(), size);
    constexpr int normalPlace = 24, widthPlace = 46;
    geometry.replace(normalPlace, normal.size(), normal);
    qToBigEndian(screenWidth, geometry.data() + widthPlace);
    return geometry;
}

class WindowPlaceTest : public QObject {
    Q_OBJECT

private slots:
    void theWindowFitsItsScreen()
    {
        const QSize screen = QGuiApplication::primaryScreen()->availableSize();
        const int width = QGuiApplication::primaryScreen()->size().width(), larger = width * 8 / 5;
        const struct {
            QSize stored;
            bool maximized;
            int screenWidth;
            bool stays;
        } cases[] = {
            { screen - QSize(0, 20), false, width, true }, { screen * 0.8, false, larger, true },
            { screen * 1.4, false, larger, false },
            { screen - QSize(0, 20), false, larger, false }, // with its title it would be too high
            { screen * 0.8, true, larger, true }, { screen * 1.4, true, larger, false },
            { { -1, -1 }, true, width, false }, // a window that was always maximized, on Wayland
        };
        for (const auto &c : cases) {
            AppSettings::instance()->settings().setValue(
                "Start/geom", geometryOf(c.stored, c.maximized, c.screenWidth));
            QWidget window;
            WindowPlace(&window).restore();
            const QSize size = window.normalGeometry().size();
            QCOMPARE(window.isMaximized(), c.maximized);
            QCOMPARE(size == c.stored, c.stays);
            QCOMPARE(size.boundedTo(screen), size);
        }
    }

    void theLargerScreenHasItsSizeAgain()
    {
        const QScreen *screen = QGuiApplication::primaryScreen();
        QSettings &settings = AppSettings::instance()->settings();
        const QByteArray geometry = geometryOf(screen->availableSize() * 1.7, false, screen->size().width() * 2);
        settings.setValue("Start/geom", geometry);
        QWidget window;
        WindowPlace place(&window);
        place.restore();
        window.show();
        place.followScreen();
        place.store(window.saveGeometry()); // after a quick look at a photo
        QCOMPARE(settings.value("Start/geom").toByteArray(), geometry);
        QVERIFY(QSignalSpy(place.children().first(), &QObject::destroyed).wait()); // the start is over
        place.store(window.saveGeometry());
        QCOMPARE(settings.value("Start/geom").toByteArray(), geometry);
        window.move(window.pos() + QPoint(0, 30));
        place.store(window.saveGeometry());
        QCOMPARE(settings.value("Start/geom").toByteArray(), window.saveGeometry());
    }
};

TEST_CLASS(WindowPlaceTest)
#include "windowplace_test.moc"
