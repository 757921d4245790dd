#include "tests/support/desktop.h"

#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QPixmap>
#include <QProcess>
#include <QRegularExpression>
#include <QScreen>

QString testing::xdotool(const QStringList &arguments)
{
    QProcess tool;
    tool.start("xdotool", arguments);
    tool.waitForFinished(patienceMs);
    return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

void testing::press(const QString &key)
{
    // Without a pause between down and up, so that a busy machine doesn't make the key repeat.
    xdotool({ "key", "--delay", "0", key });
}

void testing::type(const QString &text)
{
    xdotool({ "type", "--delay", "0", text });
}

static QStringList moveTo(const QPoint &point)
{
    return { "mousemove", QString::number(point.x()), QString::number(point.y()) };
}

void testing::click(const QPoint &point, int times)
{
    xdotool(moveTo(point) + QStringList{ "click", "--delay", "0", "--repeat", QString::number(times), "1" });
}

void testing::drag(const QPoint &from, const QPoint &to)
{
    xdotool(moveTo(from) + QStringList{ "mousedown", "1" } + moveTo((from + to) / 2) + moveTo(to)
        + QStringList{ "mouseup", "1" });
}

bool testing::eventually(const std::function<bool()> &condition, int timeoutMs)
{
    // Each look costs a process or a picture of the screen, which the program under test needs the time for.
    constexpr int pauseMs = 50;
    const QDeadlineTimer deadline(timeoutMs);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        QTest::qWait(pauseMs);
    }
    return true;
}

bool testing::repeatUntil(const std::function<void()> &action, const std::function<bool()> &condition)
{
    constexpr int attemptMs = 4000;
    for (const QDeadlineTimer deadline(patienceMs); !deadline.hasExpired();) {
        action();
        if (eventually(condition, attemptMs))
            return true;
    }
    return false;
}

QString testing::activeTitle()
{
    return xdotool({ "getactivewindow", "getwindowname" });
}

bool testing::activeWindowIs(const QString &titlePattern)
{
    const QRegularExpression wanted(titlePattern);
    QString title;
    if (eventually([&] { return (title = activeTitle()).contains(wanted); }))
        return true;
    qWarning() << "The active window is" << title;
    return false;
}

QVector<QRect> testing::patchesOf(const QColor &color)
{
    constexpr int smallest = 40, step = 8;
    constexpr int tolerance = 12; // stored thumbnails are compressed
    const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0).toImage();
    const auto matches = [&](const QPoint &point) {
        const QRgb pixel = screen.valid(point) ? screen.pixel(point) : ~color.rgb();
        return qAbs(qRed(pixel) - color.red()) <= tolerance && qAbs(qGreen(pixel) - color.green()) <= tolerance
            && qAbs(qBlue(pixel) - color.blue()) <= tolerance;
    };
    const auto edge = [&](QPoint point, const QPoint &direction) {
        while (matches(point + direction))
            point += direction;
        return point;
    };
    const auto around = [&](const QPoint &point) {
        return QRect(QPoint(edge(point, { -1, 0 }).x(), edge(point, { 0, -1 }).y()),
            QPoint(edge(point, { 1, 0 }).x(), edge(point, { 0, 1 }).y()));
    };

    QVector<QRect> patches;
    for (int y = 0; y < screen.height(); y += step) {
        for (int x = 0; x < screen.width(); x += step) {
            if (!matches({ x, y }))
                continue;
            const auto holds = [&](const QRect &patch) { return patch.contains(x, y); };
            if (std::any_of(patches.begin(), patches.end(), holds))
                continue;
            // Measured again from the middle, since marks lie over a thumbnail's edge.
            const QRect patch = around(around({ x, y }).center());
            const auto overlaps = [&](const QRect &other) { return other.intersects(patch); };
            if (qMin(patch.width(), patch.height()) >= smallest
                && std::none_of(patches.begin(), patches.end(), overlaps))
                patches.append(patch);
        }
    }
    return patches;
}

QPoint testing::placeOf(const QImage &picture, int top)
{
    const QImage icon = picture.convertToFormat(QImage::Format_ARGB32);
    // A thin drawing has few opaque pixels, and other icons hold them too. So all are compared, laid over
    // the colour that the screen shows in a gap of the drawing.
    constexpr int tolerance = 4;
    QVector<QPoint> dots, gaps;
    for (int y = 0; y < icon.height(); ++y) {
        for (int x = 0; x < icon.width(); ++x)
            (qAlpha(icon.pixel(x, y)) ? dots : gaps).append({ x, y });
    }
    std::stable_sort(dots.begin(), dots.end(),
        [&](const QPoint &a, const QPoint &b) { return qAlpha(icon.pixel(a)) > qAlpha(icon.pixel(b)); });

    const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0).toImage();
    for (int y = top; !dots.isEmpty() && y + icon.height() <= screen.height(); ++y) {
        for (int x = 0; x + icon.width() <= screen.width(); ++x) {
            const QPoint place(x, y);
            const QRgb ground = gaps.isEmpty() ? 0 : screen.pixel(place + gaps.first());
            const auto isThere = [&](const QPoint &dot) {
                const QRgb drawn = icon.pixel(dot), seen = screen.pixel(place + dot);
                const auto matches = [&](int (*part)(QRgb)) {
                    const int alpha = qAlpha(drawn);
                    return qAbs((part(drawn) * alpha + part(ground) * (255 - alpha)) / 255 - part(seen)) <= tolerance;
                };
                return matches(qRed) && matches(qGreen) && matches(qBlue);
            };
            const auto isGround = [&](const QPoint &gap) { return screen.pixel(place + gap) == ground; };
            if (std::all_of(dots.cbegin(), dots.cend(), isThere) && std::all_of(gaps.cbegin(), gaps.cend(), isGround))
                return place + icon.rect().center();
        }
    }
    return {};
}
