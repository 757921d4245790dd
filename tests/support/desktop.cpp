/*
 * Drives the screen by running xdotool, and reads it back through window titles and screenshots. A
 * gesture is one process, with its steps chained in a single argument list. No input function
 * learns whether the program has reacted, so an action wants eventually() or repeatUntil() around
 * it. Where SWAYSOCK is set, windows are found and placed through swaymsg; keys and mouse still go
 * through xdotool.
 */
#include "tests/support/desktop.h"

#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPixmap>
#include <QProcess>
#include <QRegularExpression>
#include <QScreen>

// Blocks until the tool ends or patience runs out. A tool that can't be started gives an empty
// answer, not an error.
static QString answerOf(const QString &program, const QStringList &arguments)
{
    QProcess tool;
    tool.start(program, arguments);
    tool.waitForFinished(testing::patienceMs);
    return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

QString testing::xdotool(const QStringList &arguments)
{
    return answerOf("xdotool", arguments);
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

QStringList testing::moveTo(const QPoint &point)
{
    return { "mousemove", QString::number(point.x()), QString::number(point.y()) };
}

void testing::click(const QPoint &point, int times)
{
    // One process for all clicks, so that the start of another can't pull a double click apart.
    xdotool(moveTo(point) + QStringList{ "click", "--delay", "0", "--repeat", QString::number(times), "1" });
}

void testing::drag(const QPoint &from, const QPoint &to)
{
    // The stop halfway lets the window see movement with the button down before the end is
    // reached: from (100, 100) to (300, 200) by way of (200, 150).
    xdotool(moveTo(from) + QStringList{ "mousedown", "1" } + moveTo((from + to) / 2) + moveTo(to)
        + QStringList{ "mouseup", "1" });
}

void testing::dragToOtherProgram(const QPoint &from, const QPoint &to)
{
    const QStringList pause{ "sleep", "0.3" };
    // Far enough from the press to count as a drag, and it leaves a last movement over the target
    // before the drop. From (100, 100) to (500, 300) the pointer rests at (130, 110), (470, 290)
    // and (500, 300).
    const QPoint beyondClick(30, 10);
    xdotool(moveTo(from) + QStringList{ "mousedown", "1" } + moveTo(from + beyondClick) + pause
        + moveTo(to - beyondClick) + pause + moveTo(to) + pause + QStringList{ "mouseup", "1" });
}

// Looks at least once, even with no time left, and once more after the last pause.
bool testing::eventually(const std::function<bool()> &condition, int timeoutMs)
{
    // Each look costs a process or a picture of the screen, which the program under test needs the time for.
    constexpr int pauseMs = 50;
    const QDeadlineTimer deadline(timeoutMs);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        // Keeps this process's events running, which a plain sleep would stall.
        QTest::qWait(pauseMs);
    }
    return true;
}

bool testing::repeatUntil(const std::function<void()> &action, const std::function<bool()> &condition)
{
    constexpr int attemptMs = 4000;
    // The deadline is checked between attempts only, so the last one may run on beyond it.
    for (const QDeadlineTimer deadline(patienceMs); !deadline.hasExpired();) {
        action();
        if (eventually(condition, attemptMs))
            return true;
    }
    return false;
}

static QRect rectangleOf(const QJsonValue &value)
{
    return { value["x"].toInt(), value["y"].toInt(), value["width"].toInt(), value["height"].toInt() };
}

// `node` is one of the tree that a Wayland session tells about its windows.
static testing::ActiveWindow focusedIn(const QJsonValue &node)
{
    // A focused workspace has no pid, so only a window passes. window_rect counts from the corner
    // of rect: (2, 27) within a rect at (960, 0) is (962, 27) on the screen.
    if (node["focused"].toBool() && node["pid"].isDouble())
        return { QString::number(node["id"].toInt()), node["name"].toString(),
            rectangleOf(node["window_rect"]).translated(rectangleOf(node["rect"]).topLeft()) };
    for (const char *kind : { "nodes", "floating_nodes" }) {
        for (const QJsonValue &child : node[kind].toArray()) {
            const testing::ActiveWindow found = focusedIn(child);
            if (!found.id.isEmpty())
                return found;
        }
    }
    return {};
}

testing::ActiveWindow testing::activeWindow()
{
    if (qEnvironmentVariableIsSet("SWAYSOCK"))
        return focusedIn(QJsonDocument::fromJson(answerOf("swaymsg", { "-t", "get_tree", "-r" }).toUtf8()).object());
    // The newline in front lets each name be found as the start of a line. From
    // "\nNotes\nWINDOW=41\nX=10\nY=5", value("X") takes what follows "\nX=" up to the next
    // newline, 10, and the title is what precedes "\nWINDOW=". With no active window the parts
    // come out empty.
    const QString answer = '\n' + xdotool({ "getactivewindow", "getwindowname", "getwindowgeometry", "--shell" });
    const auto value = [&](const QString &name) { return answer.section('\n' + name + '=', 1).section('\n', 0, 0); };
    return { value("WINDOW"), answer.section("\nWINDOW=", 0, 0).mid(1),
        QRect(value("X").toInt(), value("Y").toInt(), value("WIDTH").toInt(), value("HEIGHT").toInt()) };
}

void testing::placeActiveWindow(const QRect &place)
{
    if (qEnvironmentVariableIsSet("SWAYSOCK")) {
        answerOf("swaymsg", { "move", place.x() ? "right" : "left" });
        return;
    }
    const QString id = activeWindow().id;
    xdotool({ "windowsize", "--sync", id, QString::number(place.width()), QString::number(place.height()) });
    xdotool({ "windowmove", id, QString::number(place.x()), QString::number(place.y()) });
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

// Samples the screen on a grid of 8 pixels, fine enough to hit a patch of 40, and measures
// outwards from a hit. Only the row and the column through the point are walked, so that the patch
// is a full rectangle is assumed, not checked.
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
            // Two measurements of one patch may differ where something covers it; the first is
            // kept.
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
    // The most opaque pixels depend least on the ground, so a wrong place tends to fail early.
    std::stable_sort(dots.begin(), dots.end(),
        [&](const QPoint &a, const QPoint &b) { return qAlpha(icon.pixel(a)) > qAlpha(icon.pixel(b)); });

    const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0).toImage();
    // An icon without visible pixels would match any plain ground, so it is not looked for.
    for (int y = top; !dots.isEmpty() && y + icon.height() <= screen.height(); ++y) {
        for (int x = 0; x + icon.width() <= screen.width(); ++x) {
            const QPoint place(x, y);
            // Taken from the screen at each place, so the ground's colour needn't be known
            // beforehand. For an icon without gaps, black is used.
            const QRgb ground = gaps.isEmpty() ? 0 : screen.pixel(place + gaps.first());
            const auto isThere = [&](const QPoint &dot) {
                const QRgb drawn = icon.pixel(dot), seen = screen.pixel(place + dot);
                const auto matches = [&](int (*part)(QRgb)) {
                    const int alpha = qAlpha(drawn);
                    // Blends as the screen would: black at alpha 128 over white is (0 * 128 + 255
                    // * 127) / 255 = 127, so 123 to 131 match.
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
