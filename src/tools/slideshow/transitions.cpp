/*
 * Paints single moments of the change from one picture to the next. paintTransition packs the
 * painter, both pictures, the size and the progress into a Stage and calls the entry of the
 * `transitions` table with the given number. The entries are put together from the methods of
 * Stage. Nothing is remembered between calls; a frame follows from the progress alone. Some
 * transitions leave the painter with another opacity, clip path or render hint.
 */
#include "tools/slideshow/transitions.h"

#include <QPainter>
#include <QPainterPath>

namespace {

enum Edge { Left, Right, Top, Bottom };

// What the transitions are put together from. Places and sizes are cut to whole pixels one by one.
struct Stage {
    // The methods are const, yet they draw and change the painter's state, since this is only a
    // reference to it.
    QPainter &painter;
    const QPixmap &current, &next;
    const double w, h;
    const double v; // the progress

    void show(const QPixmap &picture, double x = 0, double y = 0) const { painter.drawPixmap(int(x), int(y), picture); }

    // A part of the picture in its own place. The painter would take a side of 0 as "all the rest".
    void part(const QPixmap &picture, double x, double y, double width, double height) const
    {
        // The same rectangle serves as source and target, so nothing is scaled or moved.
        const QRect place{ int(x), int(y), int(width), int(height) };
        if (!place.isEmpty())
            painter.drawPixmap(place, picture, place);
    }

    // Unlike `part`, this squeezes or stretches the whole picture into the rectangle.
    void fit(const QPixmap &picture, double x, double y, double width, double height) const
    {
        const QRect place{ int(x), int(y), int(width), int(height) };
        if (!place.isEmpty())
            painter.drawPixmap(place, picture);
    }

    // Both pictures move by the same amount, the next one a full step behind. With a width of 800,
    // push(-800, 0) at 0.25 puts the current one at -200 and the next at 600, just where the other
    // ends.
    void push(double x, double y) const
    {
        show(current, x * v, y * v);
        show(next, -x * (1 - v), -y * (1 - v));
    }

    void wipe(double x, double y, double width, double height) const
    {
        show(current);
        part(next, x, y, width, height);
    }

    // The same size in all four corners, each showing its own place in the picture.
    void corners(const QPixmap &picture, int width, int height) const
    {
        for (const double x : { 0.0, w - width }) {
            for (const double y : { 0.0, h - height })
                part(picture, x, y, width, height);
        }
    }

    void reveal(const QPainterPath &shape) const
    {
        show(current);
        // Only after the current picture has been drawn, or that would be clipped as well and be
        // missing around the shape.
        painter.setClipPath(shape);
        fit(next, 0, 0, w, h);
    }

    void revealEllipse(double x, double y, double width, double height) const
    {
        QPainterPath shape;
        shape.addEllipse(x, y, width, height);
        reveal(shape);
    }

    // The ellipse grows out of the middle of an edge.
    void curve(Edge edge) const
    {
        const bool sideways = edge == Left || edge == Right;
        // Half of the length lies beyond the edge, so 3 times the side reaches 1.5 times across.
        // For Left at 800 x 600 and 0.5, the length is 1200 and the breadth 900; the ellipse
        // starts at -600 and reaches 600. At the end these factors are large enough to cover the
        // far corners too.
        const int length = int(3 * (sideways ? w : h) * v), breadth = int(1.5 * (sideways ? h : w));
        const double start = (edge == Right ? w : edge == Bottom ? h : 0) - length / 2;
        const double side = ((sideways ? h : w) - breadth) / 2;
        if (sideways)
            revealEllipse(start, side, length, breadth);
        else
            revealEllipse(side, start, breadth, length);
    }

    void sweep(float degrees) const
    {
        QPainterPath shape;
        shape.moveTo(w / 2, h / 2);
        // A slice from the middle, starting at twelve o'clock. The ellipse is twice as wide and
        // high as the stage, so its rim lies outside the corners. Qt counts angles
        // counter-clockwise: -360 at 0.25 gives -90 degrees, the upper right quarter.
        shape.arcTo(int(-w / 2), int(-h / 2), int(2 * w), int(2 * h), 90, degrees * float(v));
        reveal(shape);
    }

    void expand(double x, double y, double width, double height) const
    {
        // The next picture is scaled in nearly each frame, which looks rough without smoothing.
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        show(current);
        fit(next, x, y, width, height);
    }

    // From eleven times the size; `x` and `y` tell which share of what is too much lies on the left and above.
    void shrink(double x, double y) const
    {
        // At 0.5 a width of 800 becomes 4800, which is 4000 too much. With `x` 1 all of that lies
        // on the left and the right edges stay together; with 0.5 it is 2000 on each side. The
        // current picture isn't drawn, as the next one fills the stage from the beginning.
        const int width = int(w + 10 * w * (1 - v)), height = int(h + 10 * h * (1 - v));
        fit(next, (w - width) * x, (h - height) * y, width, height);
    }

    void slideQuarters() const
    {
        show(current);
        // Both run from minus half the side up to 0. The upper left quarter comes from the left,
        // the lower left from below, the upper right from above and the lower right from the
        // right.
        const int x = int(-w * (1 - v) / 2), y = int(-h * (1 - v) / 2);
        const int width = int(w / 2), height = int(h / 2);
        const auto quarter = [&](double toX, double toY, int fromX, int fromY) {
            painter.drawPixmap(int(toX), int(toY), next, fromX, fromY, width, height);
        };
        // A stage less than two pixels wide or high has no quarters to cut out.
        if (width < 1 || height < 1)
            return;
        quarter(x, 0, 0, 0);
        quarter(0, h / 2 - y, 0, height);
        quarter(width, y, width, 0);
        quarter(w / 2 - x, height, width, height);
    }

    void blinds(bool beside) const
    {
        show(current);
        // Five strips grow at the same time. At 0.5 and a width of 800 they begin at 0, 160, 320,
        // 480 and 640, and each is 80 wide.
        for (int i = 0; i < 5; ++i) {
            if (beside)
                part(next, i * w / 5, 0, int(w * v / 5), h);
            else
                part(next, 0, i * h / 5, w, int(h * v / 5));
        }
    }

    // One of twenty bars, which grows from that edge.
    void bar(int index, Edge from, double length) const
    {
        // `length` is a share from 0 to 1. From Right or Bottom the bar's start moves back as it
        // grows, so its outer end stays at the edge.
        if (from == Left || from == Right) {
            const int breadth = int(h / 20);
            part(next, from == Left ? 0 : w * (1 - length), index * breadth, w * length, breadth);
        } else {
            const int breadth = int(w / 20);
            part(next, index * breadth, from == Top ? 0 : h * (1 - length), breadth, h * length);
        }
    }

    // Even and odd count from 0. At a progress of 0.75, barsInTurn asks for the even bars in full
    // and the odd ones at half their length.
    void bars(Edge even, double evenLength, Edge odd, double oddLength) const
    {
        show(current);
        for (int i = 0; i < 20; i += 2) {
            bar(i, even, evenLength);
            bar(i + 1, odd, oddLength);
        }
    }

    // First every other bar, then those between.
    void barsInTurn(Edge even, Edge odd) const { bars(even, qMin(1.0, 2 * v), odd, qMax(0.0, 2 * v - 1)); }
};

struct Transition {
    const char *name;
    void (*paint)(const Stage &s);
};

// A transition's number is its place here, counted from 1. Slideshow files and settings store
// effects as numbers, so a new entry belongs at the end; put in between, it would shift those
// behind it.
const Transition transitions[] = {
    { "Fading",
        [](const Stage &s) {
            s.painter.setOpacity(1 - s.v);
            s.show(s.current);
            s.painter.setOpacity(s.v);
            s.show(s.next);
        } },
    { "Push Right to Left", [](const Stage &s) { s.push(-s.w, 0); } },
    { "Push Left to Right", [](const Stage &s) { s.push(s.w, 0); } },
    { "Push Top to Bottom", [](const Stage &s) { s.push(0, s.h); } },
    { "Push Bottom to Top", [](const Stage &s) { s.push(0, -s.h); } },
    { "Wipe Right to Left", [](const Stage &s) { s.wipe(s.w * (1 - s.v), 0, s.w * s.v, s.h); } },
    { "Wipe Left to Right", [](const Stage &s) { s.wipe(0, 0, s.w * s.v, s.h); } },
    { "Wipe Top to Bottom", [](const Stage &s) { s.wipe(0, 0, s.w, s.h * s.v); } },
    { "Wipe Bottom to Top", [](const Stage &s) { s.wipe(0, s.h * (1 - s.v), s.w, s.h * s.v); } },
    { "Wipe Out Center",
        [](const Stage &s) { s.wipe(s.w * (1 - s.v) / 2, s.h * (1 - s.v) / 2, s.w * s.v, s.h * s.v); } },
    { "Wipe In Center",
        [](const Stage &s) {
            // The roles are swapped: the next picture lies below, and a shrinking middle part of
            // the current one is left. At 0.5 and a width of 800 that part goes from 200 to 600.
            s.show(s.next);
            s.part(s.current, s.w * s.v / 2, s.h * s.v / 2, s.w * (1 - s.v), s.h * (1 - s.v));
        } },
    { "Wipe Rounded Out Center",
        [](const Stage &s) {
            // At the end the ellipse has to contain the corners of the stage. That takes a factor
            // of at least the square root of 2, about 1.42.
            const double width = 1.5 * s.w * s.v, height = 1.5 * s.h * s.v;
            s.revealEllipse((s.w - width) / 2, (s.h - height) / 2, width, height);
        } },
    { "Wipe Curved from Left", [](const Stage &s) { s.curve(Left); } },
    { "Wipe Curved from Right", [](const Stage &s) { s.curve(Right); } },
    { "Wipe Curved from Top", [](const Stage &s) { s.curve(Top); } },
    { "Wipe Curved from Bottom", [](const Stage &s) { s.curve(Bottom); } },
    { "Expand Out Center",
        [](const Stage &s) {
            // The current picture itself gets smaller here, where "Wipe In Center" only cuts it.
            s.painter.setRenderHint(QPainter::SmoothPixmapTransform);
            s.show(s.next);
            s.fit(s.current, s.w * s.v / 2, s.h * s.v / 2, s.w * (1 - s.v), s.h * (1 - s.v));
        } },
    { "Expand from Center",
        [](const Stage &s) { s.expand(s.w * (1 - s.v) / 2, s.h * (1 - s.v) / 2, s.w * s.v, s.h * s.v); } },
    { "Expand from Left", [](const Stage &s) { s.expand(0, 0, s.w * s.v, s.h); } },
    { "Expand from Right", [](const Stage &s) { s.expand(s.w * (1 - s.v), 0, s.w * s.v, s.h); } },
    { "Expand from Top", [](const Stage &s) { s.expand(0, 0, s.w, s.h * s.v); } },
    { "Expand from Bottom", [](const Stage &s) { s.expand(0, s.h * (1 - s.v), s.w, s.h * s.v); } },
    // The name has been shown like this for so long that people know it.
    { "Exapnd from Top Left", [](const Stage &s) { s.expand(0, 0, s.w * s.v, s.h * s.v); } },
    { "Expand from Top Right", [](const Stage &s) { s.expand(s.w * (1 - s.v), 0, s.w * s.v, s.h * s.v); } },
    { "Expand from Bottom Left", [](const Stage &s) { s.expand(0, s.h * (1 - s.v), s.w * s.v, s.h * s.v); } },
    { "Expand from Bottom Right",
        [](const Stage &s) { s.expand(s.w * (1 - s.v), s.h * (1 - s.v), s.w * s.v, s.h * s.v); } },
    { "Expand Horizontally", [](const Stage &s) { s.expand(0, s.h * (1 - s.v) / 2, s.w, s.h * s.v); } },
    { "Expand Vertically", [](const Stage &s) { s.expand(s.w * (1 - s.v) / 2, 0, s.w * s.v, s.h); } },
    { "Slide from Left",
        [](const Stage &s) {
            // The current picture stays in place and the next one moves over it, unlike with
            // `push`.
            s.show(s.current);
            s.show(s.next, -s.w * (1 - s.v), 0);
        } },
    { "Slide from Right",
        [](const Stage &s) {
            s.show(s.current);
            s.show(s.next, s.w * (1 - s.v), 0);
        } },
    { "Slide from Top",
        [](const Stage &s) {
            s.show(s.current);
            s.show(s.next, 0, -s.h * (1 - s.v));
        } },
    { "Slide from Bottom",
        [](const Stage &s) {
            s.show(s.current);
            s.show(s.next, 0, s.h * (1 - s.v));
        } },
    { "Wipe Horizontally",
        [](const Stage &s) {
            // Two bands grow from opposite edges and meet in the middle. At 0.5 and a height of
            // 600 they cover 0 to 150 and 450 to 600.
            s.wipe(0, 0, s.w, s.h * s.v / 2);
            s.part(s.next, 0, s.h - s.h * s.v / 2, s.w, s.h * s.v / 2);
        } },
    { "Wipe Vertically",
        [](const Stage &s) {
            s.wipe(0, 0, s.w * s.v / 2, s.h);
            s.part(s.next, s.w - s.w * s.v / 2, 0, s.w * s.v / 2, s.h);
        } },
    { "Shrink from Top Left", [](const Stage &s) { s.shrink(0, 0); } },
    { "Shrink from Top Right", [](const Stage &s) { s.shrink(1, 0); } },
    { "Shrink from Bottom Left", [](const Stage &s) { s.shrink(0, 1); } },
    { "Shrink from Bottom Right", [](const Stage &s) { s.shrink(1, 1); } },
    { "Shrink from Center", [](const Stage &s) { s.shrink(0.5, 0.5); } },
    { "Wipe Quarters",
        [](const Stage &s) {
            s.show(s.current);
            s.corners(s.next, int(s.w * s.v / 2), int(s.h * s.v / 2));
        } },
    { "Expand Quarters",
        [](const Stage &s) {
            // At the start the four corners of the current picture together cover the stage. As
            // they shrink, the next one appears between them as a widening cross.
            s.show(s.next);
            s.corners(s.current, int(s.w * (1 - s.v) / 2), int(s.h * (1 - s.v) / 2));
        } },
    { "Slide Quarters", [](const Stage &s) { s.slideQuarters(); } },
    { "Blind Horizontally", [](const Stage &s) { s.blinds(true); } },
    { "Blind Vertically", [](const Stage &s) { s.blinds(false); } },
    { "Bar from Left", [](const Stage &s) { s.barsInTurn(Left, Left); } },
    { "Bar from Right", [](const Stage &s) { s.barsInTurn(Right, Right); } },
    { "Bar from Top", [](const Stage &s) { s.barsInTurn(Top, Top); } },
    { "Bar from Bottom", [](const Stage &s) { s.barsInTurn(Bottom, Bottom); } },
    { "Bar from Left to Right", [](const Stage &s) { s.barsInTurn(Left, Right); } },
    { "Bar from Right to Left", [](const Stage &s) { s.barsInTurn(Right, Left); } },
    { "Bar from Top to Bottom", [](const Stage &s) { s.barsInTurn(Top, Bottom); } },
    { "Bar from Bottom to Top", [](const Stage &s) { s.barsInTurn(Bottom, Top); } },
    { "Bar Vertically", [](const Stage &s) { s.bars(Top, s.v, Bottom, s.v); } },
    { "Bar Horizontally", [](const Stage &s) { s.bars(Left, s.v, Right, s.v); } },
    { "Sweep Clockwise", [](const Stage &s) { s.sweep(-360); } },
    { "Sweep Counter Clockwise", [](const Stage &s) { s.sweep(360); } },
};

} // namespace

int transitionCount()
{
    return int(std::size(transitions));
}

// Takes 1 to transitionCount(); the number goes into the index as it is.
const char *transitionName(int transition)
{
    return transitions[transition - 1].name;
}

void paintTransition(
    QPainter *painter, int transition, const QPixmap &current, const QPixmap &next, const QSizeF &size, double progress)
{
    // Any other number paints nothing, for example the 0 that toInt makes of unreadable text.
    if (transition < 1 || transition > transitionCount())
        return;
    // The values fill the fields of Stage in the order of their declaration, so the two must
    // change together.
    transitions[transition - 1].paint({ *painter, current, next, size.width(), size.height(), progress });
}
