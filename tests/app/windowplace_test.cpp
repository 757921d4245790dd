/*
 * Checks how a stored window size is restored on a screen that may differ from the one it was
 * stored on. Geometry blobs are made by geometryOf() and put into the settings, then a new widget
 * is restored from them and measured.
 */
#include "app/windowplace.h"
#include "core/appsettings.h"
#include "tests/support/testing.h"

#include <QScreen>
#include <QtEndian>

// As QWidget::saveGeometry() gives it on a screen of that width.
static QByteArray geometryOf(const QSize &size, bool maximized, qint32 screenWidth)
{
    QWidget window;
    window.resize(size);
    if (maximized)
        window.setWindowState(Qt::WindowMaximized);
    // Qt's format has the normal geometry after 8 bytes of header and the 16 of the frame, at 24.
    // Screen number and two flags follow, so the screen width is at 46. Both are big-endian, which
    // is also what QDataStream writes by default.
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
    void init() { AppSettings::instance()->settings().clear(); }

    void theWindowFitsItsScreen()
    {
        const QSize screen = QGuiApplication::primaryScreen()->availableSize();
        const QSize same = QGuiApplication::primaryScreen()->size(), larger = same * 8 / 5;
        // 1.4 times this screen fitted the larger one, which is 1.6 times as wide, but has to
        // shrink here. The case without a screen must stay first: the loop never removes
        // Start/screen, so a later one would find the value of the case before.
        const struct {
            QSize stored;
            bool maximized;
            QSize screen;
            bool stays;
        } cases[] = {
            { screen - QSize(0, 20), false, {}, true }, // stored by an earlier version
            { screen * 0.8, false, larger, true }, { screen * 1.4, false, larger, false },
            { screen - QSize(0, 20), false, larger, false }, // with its title it would be too high
            { screen * 0.8, true, larger, true }, { screen * 1.4, true, larger, false },
            { { -1, -1 }, true, same, false }, // a window that was always maximized, on Wayland
        };
        for (const auto &c : cases) {
            QSettings &settings = AppSettings::instance()->settings();
            settings.setValue("Start/geom", geometryOf(c.stored, c.maximized, c.screen.width()));
            if (c.screen.isValid())
                settings.setValue("Start/screen", c.screen);
            QWidget window;
            WindowPlace(&window).restore();
            const QSize size = window.normalGeometry().size();
            QCOMPARE(window.isMaximized(), c.maximized);
            QCOMPARE(size == c.stored, c.stays);
            // Holds also for sizes that were changed: neither side may exceed the available area.
            QCOMPARE(size.boundedTo(screen), size);
        }
    }

    void eachScreenHasItsSize()
    {
        QSettings &settings = AppSettings::instance()->settings();
        const QSize screen = QGuiApplication::primaryScreen()->size(), own = screen - QSize(30, 70);
        QWidget before;
        before.resize(own);
        // Stores the size for the present screen. The values written below describe another one,
        // so restore() must prefer this size and must not take over the maximized state.
        WindowPlace(&before).store(before.saveGeometry());
        // Meanwhile the user was at a larger one.
        settings.setValue("Start/geom", geometryOf(screen * 1.7, true, screen.width() * 2));
        settings.setValue("Start/screen", screen * 2);
        QWidget window;
        WindowPlace(&window).restore();
        QCOMPARE(window.size(), own);
        QVERIFY(!window.isMaximized());
    }
};

TEST_CLASS(WindowPlaceTest)
#include "windowplace_test.moc"
