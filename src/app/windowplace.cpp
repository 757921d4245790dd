#include "app/windowplace.h"

#include "core/appsettings.h"
#include "platform/session.h"
#include "platform/trace.h"

#include <QScreen>
#include <QWindow>

static const char geometryKey[] = "Start/geom", screenKey[] = "Start/screen";

static QString geometryKeyOf(const QScreen *screen)
{
    return QString("%1On%2x%3").arg(geometryKey).arg(screen->size().width()).arg(screen->size().height());
}

// Tree, thumbnails and info pane need room: most of a large screen, all of a small one.
static void takeFirstSize(QWidget *window)
{
    constexpr QSize least(850, 620), most(1700, 1050);
    constexpr int smallScreenHeight = 800;
    const QSize screen = window->screen()->availableSize();
    window->resize((screen * 0.85).boundedTo(most).expandedTo(least));
    if (screen.height() <= smallScreenHeight)
        window->setWindowState(Qt::WindowMaximized);
}

// On a screen of quite another width Qt would restore nothing, not even that the window was maximized.
static QByteArray withoutScreenWidth(QByteArray geometry)
{
    constexpr int place = 46, size = sizeof(qint32);
    return geometry.size() < place + size ? geometry : geometry.replace(place, size, QByteArray(size, '\0'));
}

// That of the last start, or else the largest.
static QScreen *likelyScreen()
{
    const QSize former = AppSettings::instance()->settings().value(screenKey).toSize();
    const QList<QScreen *> screens = QGuiApplication::screens();
    const auto rank = [&](const QScreen *screen) {
        const QSize size = screen->size();
        return std::pair(size == former, size.width());
    };
    return *std::max_element(screens.begin(), screens.end(), [&](auto *a, auto *b) { return rank(a) < rank(b); });
}

// On X11 a window may lie across several screens, and stays there.
QRect WindowPlace::roomFor(const QWidget *window)
{
    const QScreen *screen = window->screen();
    return platform::canPlaceWindows() ? screen->availableVirtualGeometry() : screen->availableGeometry();
}

WindowPlace::WindowPlace(QWidget *window)
    : QObject(window)
    , window(window)
{
    // Wayland chooses the screen itself, and tells it only when the window is there.
    if (!platform::canPlaceWindows())
        window->installEventFilter(this);
}

void WindowPlace::restore()
{
    platform::trace("LUMORA restoreGeometry before : %d %d \n", window->width(), window->height());
    restoreOn(likelyScreen());
    platform::trace("LUMORA restoreGeometry after : %d %d \n", window->width(), window->height());
}

static void fitToScreen(QWidget *window, bool isNewThere)
{
    const QSize size = window->size();
    QSize room = WindowPlace::roomFor(window).size();
    // On a new screen the title comes on top and, on Wayland, the desktop's panels. Nobody tells how high they are.
    if (isNewThere && AppSettings::instance()->settings().contains(screenKey))
        room.rheight() -= room.height() / 10;
    if (size.boundedTo(room) == size)
        return;
    window->move(WindowPlace::roomFor(window).topLeft()); // if it starts in full screen, it comes back there
    takeFirstSize(window);
    window->setAttribute(Qt::WA_Moved, false); // the desktop finds a place for it
}

void WindowPlace::restoreOn(QScreen *screen)
{
    const QSettings &settings = AppSettings::instance()->settings();
    const QSize fixed = settings.value("Start/fixedSize").toSize();
    const QByteArray own = settings.value(geometryKeyOf(screen)).toByteArray();
    const QByteArray geometry = own.isEmpty() ? settings.value(geometryKey).toByteArray() : own;
    // A window that was always maximized may have no size of its own.
    const bool isRestored = window->restoreGeometry(withoutScreenWidth(geometry)) && window->normalGeometry().isValid();
    const Qt::WindowStates state = window->windowState();
    window->setWindowState(Qt::WindowNoState);
    if (!platform::canPlaceWindows()) {
        // Or Qt takes it to be on the screen that lies now where it was.
        window->move(screen->geometry().topLeft());
        window->winId(); // from now on it has a handle
        window->windowHandle()->setScreen(screen);
    }
    if (!isRestored && fixed.isEmpty())
        takeFirstSize(window);
    else
        fitToScreen(window, own.isEmpty()); // its own size may come from a screen that was unplugged
    window->setWindowState(window->windowState() | state);
    if (!fixed.isEmpty())
        window->resize(fixed);
    screenSize = screen->size();
}

bool WindowPlace::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Show) {
        window->removeEventFilter(this);
        followScreen();
    }
    return false;
}

// Questions, torn-off panels or a photo in full screen, which would close with the window.
static bool isBelowOthers(const QWidget *window)
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    return std::any_of(
        windows.begin(), windows.end(), [=](const QWidget *other) { return other != window && other->isVisible(); });
}

// A window that is there gets another size and state only by and by, and its panels are squeezed on the way.
void WindowPlace::followScreen()
{
    constexpr int patienceMs = 2000;
    auto *start = new QObject(this);
    QTimer::singleShot(patienceMs, start, &QObject::deleteLater);
    const auto onScreenFound = [this, start] {
        const bool isRight = window->screen()->size() == screenSize;
        isForeign = !isRight && isBelowOthers(window);
        if (isRight || isForeign)
            return;
        start->deleteLater();
        QScreen *screen = window->screen();
        window->hide();
        window->windowHandle()->destroy(); // what stays of a maximized one makes the next smaller
        restoreOn(screen);
        window->show();
        emit shownAgain();
    };
    connect(window->windowHandle(), &QWindow::screenChanged, start, onScreenFound, Qt::QueuedConnection);
}

void WindowPlace::store(const QByteArray &geometry) const
{
    QSettings &settings = AppSettings::instance()->settings();
    settings.setValue(geometryKey, geometry);
    if (!isForeign)
        settings.setValue(geometryKeyOf(window->screen()), geometry);
    settings.setValue(screenKey, window->screen()->size());
}

#include "moc_windowplace.cpp"
