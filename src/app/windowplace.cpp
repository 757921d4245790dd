#include "app/windowplace.h"

#include "core/appsettings.h"
#include "platform/session.h"
#include "platform/trace.h"

#include <QScreen>
#include <QWindow>
#include <QtEndian>

static const char geometryKey[] = "Start/geom";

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

// Of QWidget::saveGeometry(). On a screen of quite another width Qt would restore nothing, not even that the window was
// maximized.
static int takeScreenWidth(QByteArray &geometry)
{
    constexpr int place = 46, size = sizeof(qint32);
    if (geometry.size() < place + size)
        return 0;
    const int width = qFromBigEndian<qint32>(geometry.constData() + place);
    geometry.replace(place, size, QByteArray(size, '\0'));
    return width;
}

// Its own size and whether it is maximized.
static std::pair<QSize, bool> shapeOf(const QByteArray &geometry)
{
    QDataStream stream(geometry);
    constexpr int headerSize = 8;
    stream.skipRawData(headerSize);
    QRect frame, normal;
    qint32 screen = 0;
    bool isMaximized = false;
    stream >> frame >> normal >> screen >> isMaximized;
    return { normal.size(), isMaximized };
}

// That of the last start, or else the largest.
static const QScreen *likelyScreen(int formerWidth)
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    const auto rank = [formerWidth](const QScreen *screen) {
        const int width = screen->size().width();
        return std::pair(width == formerWidth, width);
    };
    return *std::max_element(screens.begin(), screens.end(), [&](auto *a, auto *b) { return rank(a) < rank(b); });
}

// On X11 a window may lie across several screens, and stays there.
QRect WindowPlace::roomFor(const QWidget *window)
{
    const QScreen *screen = window->screen();
    return platform::canKeepOnTop() ? screen->availableVirtualGeometry() : screen->availableGeometry();
}

WindowPlace::WindowPlace(QWidget *window)
    : QObject(window)
    , window(window)
{
}

void WindowPlace::restore()
{
    const QSettings &settings = AppSettings::instance()->settings();
    platform::trace("LUMORA restoreGeometry before : %d %d \n", window->width(), window->height());
    const QSize fixed = settings.value("Start/fixedSize").toSize();
    QByteArray geometry = settings.value(geometryKey).toByteArray();
    formerScreenWidth = takeScreenWidth(geometry);
    // A window that was always maximized may have no size of its own.
    const bool restored = window->restoreGeometry(geometry) && shapeOf(geometry).first.isValid();
    const Qt::WindowStates state = window->windowState();
    // Wayland chooses the screen itself, and tells it only later; see followScreen().
    if (!platform::canKeepOnTop())
        window->move(likelyScreen(formerScreenWidth)->geometry().center() - window->rect().center());
    if (!restored && fixed.isEmpty()) {
        takeFirstSize(window);
        isFitted = formerScreenWidth > 0; // Qt refuses what is far too wide
    }
    window->setWindowState(window->windowState() | state); // what is moved or resized is no longer maximized
    if (restored)
        isFitted = fitToScreen();
    if (!fixed.isEmpty())
        window->resize(fixed);
    platform::trace("LUMORA restoreGeometry after : %d %d \n", window->width(), window->height());
}

bool WindowPlace::fitToScreen()
{
    const QSize size = window->normalGeometry().size();
    QSize room = roomFor(window).size();
    // On another screen the title comes on top and, on Wayland, the desktop's panels. Nobody tells how high they are.
    if (window->screen()->size().width() != formerScreenWidth)
        room.rheight() -= room.height() / 10;
    if (size.boundedTo(room) == size)
        return false;
    const Qt::WindowStates state = window->windowState();
    window->setWindowState(Qt::WindowNoState);
    window->move(roomFor(window).topLeft()); // if it starts in full screen, it comes back there
    takeFirstSize(window);
    window->setAttribute(Qt::WA_Moved, false); // the desktop finds a place for it
    window->setWindowState(window->windowState() | state);
    return true;
}

void WindowPlace::followScreen()
{
    constexpr int patienceMs = 2000;
    auto *start = new QObject(this);
    // One that starts in full screen is shown only later, and comes back from there as it is now.
    if (isFitted && !window->isVisible())
        fittedGeometry = window->saveGeometry();
    // One that fills its screen fits, and would lose that state. Where both screens are there, the size on the last one
    // counts: panels that are squeezed with the window would be narrower with each start.
    const auto onScreenChanged = [this] {
        if (!window->isMaximized() && !window->isFullScreen())
            fitToScreen();
    };
    if (window->windowHandle() && !platform::canKeepOnTop())
        connect(window->windowHandle(), &QWindow::screenChanged, start, onScreenChanged);
    QTimer::singleShot(patienceMs, start, [this, start] {
        if (isFitted && !window->isFullScreen())
            fittedGeometry = window->saveGeometry();
        start->deleteLater();
    });
}

void WindowPlace::store(const QByteArray &geometry) const
{
    // Who has left it as it was fitted wants his own size again on the larger screen. Until it is known how that looks,
    // nobody can say.
    const auto shape = shapeOf(geometry);
    // The rest of a maximized one changes by itself, as when the desktop's panel appears.
    const bool isLeft = geometry == fittedGeometry || (shape.second && shape == shapeOf(fittedGeometry));
    if (!isFitted || (!fittedGeometry.isEmpty() && !isLeft))
        AppSettings::instance()->settings().setValue(geometryKey, geometry);
}
