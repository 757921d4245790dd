/*
 * Plays the entries in a window, moving on by timer, key or click. Each move goes through step():
 * advance() finds the position, and showCurrent() takes the slide read ahead or asks the loader
 * for it. present() hands the slide to the item, starts its sound and movie, and has the following
 * one read. When the item has changed, onAnimationFinished() makes a step asked for meanwhile or
 * starts the timer, which closes the circle. The loader's answers are matched to this path by
 * waiting and ahead.
 */
#include "tools/slideshow/slideshow.h"

#include "core/filetypemanager.h"
#include "core/viewsettings.h"
#include "platform/session.h"
#include "tools/slideshow/pixmapitem.h"
#include "tools/slideshow/soundtrack.h"
#include "tools/slideshow/transitions.h"
#include "views/picture/mymovie.h"
#include "widgets/notice.h"

#include <QBoxLayout>
#include <QMouseEvent>
#include <QScreen>
#include <QShortcut>

#include <algorithm>
#include <numeric>
#include <random>

static const int cursorRest = 1500;
// For so long a key waits for the picture that is being read; then it skips it.
static const int patience = 500;

MyGraphicsView::MyGraphicsView(QWidget *parent)
    : QGraphicsView(parent)
{
    cursorTimer.setSingleShot(true);
    connect(&cursorTimer, &QTimer::timeout, this, &MyGraphicsView::onCursorTimer);
}

void MyGraphicsView::setCursorAutoHide(bool on)
{
    autoHide = on;
    if (on)
        cursorTimer.start(cursorRest);
}

void MyGraphicsView::onCursorTimer()
{
    viewport()->setCursor(Qt::BlankCursor);
}

void MyGraphicsView::mouseMoveEvent(QMouseEvent *event)
{
    if (autoHide) {
        viewport()->setCursor(Qt::ArrowCursor);
        // Restarting the timer puts the hiding off, so it comes 1500 ms after the last move.
        cursorTimer.start(cursorRest);
    }
    QGraphicsView::mouseMoveEvent(event);
}

Slideshow::Slideshow(const SlideshowOptions &record, QWidget *parent)
    : QWidget(parent,
        Qt::Window | (record.titleBar ? Qt::WindowFlags() : Qt::FramelessWindowHint)
            | (record.onTop ? Qt::WindowStaysOnTopHint : Qt::WindowFlags()))
    , options(record)
    , item(new PixmapItem)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(tr("Slideshow"));
    buildEntries();
    // Two rounds are kept, so that readAhead() knows at the end of one which entry begins the
    // next.
    order = newOrder();
    followingOrder = newOrder();
    createView();
    createShortcuts();
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, &Slideshow::onTimeout);
    // A show without a parent would outlive the program's last moments, and its thread with it.
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QObject::deleteLater);

    // Has to come before renderer(), which reads the window sizes bounded here and the screen and
    // pixel ratio of the placed window.
    placeWindow();
    loader.reset(new SlideLoader(renderer()));
    connect(loader.get(), &SlideLoader::loaded, this, &Slideshow::onLoaded);
    raise();
    activateWindow();
    // The first picture takes the same way as later ones, through onTimeout(), once the
    // constructor is done.
    timer.start(0);
    if (!options.audioFile.isEmpty())
        playSound(options.audioFile, true);
}

Slideshow::~Slideshow() = default;

// A sound belongs to the picture right after it: a.mp3, b.jpg, c.jpg give b.jpg with the sound,
// and c.jpg alone. A sound followed by another sound, or by nothing, stays an entry with an empty
// picture path.
void Slideshow::buildEntries()
{
    bool soundWaits = false;
    for (const QString &file : qAsConst(options.files)) {
        if (FileTypeManager::instance()->is(file, FileTypeManager::Audio)) {
            entries.append({ QString(), file });
            soundWaits = true;
        } else if (std::exchange(soundWaits, false)) {
            entries.last().picture = file;
        } else {
            entries.append({ file, QString() });
        }
    }
}

// Maps a position in the show to an index in entries. Without random order the two are equal.
QVector<int> Slideshow::newOrder() const
{
    QVector<int> result(entries.size());
    std::iota(result.begin(), result.end(), 0);
    if (options.randomOrder)
        std::shuffle(result.begin(), result.end(), std::mt19937(std::random_device()()));
    return result;
}

void Slideshow::createView()
{
    view = new MyGraphicsView(this);
    view->setFrameShape(QFrame::NoFrame);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setBackgroundBrush(options.backgroundColor);
    // Without tracking, moves arrive only while a button is held, and a hidden cursor wouldn't
    // come back.
    view->viewport()->setMouseTracking(true);
    // Key presses come to the view and mouse events to its viewport, so eventFilter() has to watch
    // both.
    view->installEventFilter(this);
    view->viewport()->installEventFilter(this);
    scene.addItem(item);
    view->setScene(&scene);
    // Queued: the item also emits it from within setNextPixmap().
    connect(item, &PixmapItem::finished, this, &Slideshow::onAnimationFinished, Qt::QueuedConnection);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(view);
    setFocusProxy(view);
}

void Slideshow::createShortcuts()
{
    // Keys taken as shortcuts don't arrive as key presses, so eventFilter() doesn't count them a
    // second time.
    const auto add
        = [this](int key, auto slot) { connect(new QShortcut(key, this), &QShortcut::activated, this, slot); };
    add(Qt::Key_Escape, &QWidget::close);
    add(Qt::Key_Enter, &QWidget::close);
    add(Qt::Key_Right, &Slideshow::onNextFile);
    add(Qt::Key_Left, &Slideshow::onPreviousFile);
    add(Qt::Key_PageDown, &Slideshow::onNextFile2);
    add(Qt::Key_PageUp, &Slideshow::onPreviousFile2);
    add(Qt::Key_Space, &Slideshow::onPlayPause);
    add(Qt::Key_Pause, &Slideshow::onPlayPause);
    add(Qt::Key_I, &Slideshow::onInfo);
}

void Slideshow::placeWindow()
{
    const QWidget *owner = parentWidget() ? parentWidget()->window() : nullptr;
    const QScreen *screen = owner ? owner->screen() : QGuiApplication::primaryScreen();
    if (options.fullScreen) {
        // showFullScreen() fills the screen the window is on, so the window is first put on the
        // owner's.
        setGeometry(screen->geometry());
        showFullScreen();
        view->setCursorAutoHide(options.cursorAutoHide);
        return;
    }
    constexpr int largest = 9999; // as in the dialog; a file may ask for anything
    options.winWidth = qBound(1, options.winWidth, largest);
    options.winHeight = qBound(1, options.winHeight, largest);
    setFixedSize(options.winWidth, options.winHeight);
    // Middle on middle: in an area of 1920 x 1040 a window of 800 x 600 gets 959 - 399 = 560 and
    // 519 - 299 = 220.
    const QPoint corner = screen->availableGeometry().center() - rect().center();
    move(corner.x(), qMax(screen->availableGeometry().top(), corner.y())); // the title bar in sight
    show();
}

SlideRenderer Slideshow::renderer() const
{
    const ViewSettings *settings = ViewSettings::instance();
    SlideRenderer result;
    // The loader keeps this copy, so a later change of options doesn't reach it. That is why
    // showInfo travels in each request as withText.
    result.options = options;
    result.pixelRatio = devicePixelRatioF();
    // Not the window's: it gets the size of the screen only when the window manager has answered.
    const QSizeF size = options.fullScreen ? screen()->size() : QSize(options.winWidth, options.winHeight);
    result.size = QSize(int(size.width() * result.pixelRatio), int(size.height() * result.pixelRatio));
    result.gamma = settings->useGamma ? settings->gamma : 1;
    result.count = entries.size();
    return result;
}

void Slideshow::step(Step wanted, bool inListOrder)
{
    timer.stop();
    // Once each entry has failed the show ends. Without this a looping show of unreadable files
    // would go round forever.
    const bool nothingLeft = unshowable.size() == entries.size();
    if (!nothingLeft && advance(wanted, inListOrder))
        return showCurrent();
    // The deletion on close is deferred to the event loop, so members can still be used below.
    close();
    if (nothingLeft)
        showNotice(parentWidget(), windowTitle(), tr("There is no picture that can be shown."));
}

// What is asked for during a transition comes after it; of several steps, the last.
void Slideshow::stepWhenFree(Step wanted, bool inListOrder)
{
    // The step noted here isn't lost while the loader is awaited: present() hands the slide to the
    // item, and its finished() leads to onAnimationFinished(), which picks the step up.
    if (item->isChanging() || (waiting && !waitingTime.hasExpired(patience)))
        pendingStep = wanted;
    else
        step(wanted, inListOrder);
}

// False at an end of a show that doesn't begin again.
bool Slideshow::advance(Step step, bool inListOrder)
{
    // By list, the step is made among the entries and then looked up in the random order. With the
    // order 2, 0, 1 and position 1, the entry is 0; Forward leads to entry 1, found at position 2.
    const bool byList = inListOrder && options.randomOrder;
    int place = byList ? order.value(position, -1) : position;
    place += step;
    if (place < 0 ? step != Stay : place >= entries.size()) {
        if (!options.loop)
            return false;
        // The round that readAhead() has already drawn on takes over, and a new one is prepared
        // behind it. Going back past the start enters it at its end.
        order = std::exchange(followingOrder, newOrder());
        place = step == Forward ? 0 : entries.size() - 1;
    }
    position = byList ? order.indexOf(place) : place;
    // Stay keeps the direction, so reading ahead and skipping go on the way last taken.
    if (step != Stay)
        direction = step;
    return true;
}

SlideRequest Slideshow::requestFor(int entry) const
{
    return { entry, options.showInfo, entries.at(entry).picture };
}

void Slideshow::showCurrent()
{
    if (position < 0 || position >= order.size())
        return;
    const SlideRequest request = requestFor(order.at(position));
    // Requests are equal if entry and withText agree. A slide read ahead before the text was
    // switched doesn't match and is loaded anew.
    if (ahead.request == request) {
        present(std::exchange(ahead, Slide()));
        return;
    }
    waiting = true;
    waitingTime.start();
    loader->load(request);
}

void Slideshow::onLoaded(const Slide &slide)
{
    // waiting is tested first: showCurrent() sets it only after checking position, which at()
    // relies on. Any other slide is kept as the one read ahead.
    if (waiting && slide.request == requestFor(order.at(position)))
        present(slide);
    else
        ahead = slide;
}

// Takes the effects in turn: with 3 and 7 chosen, the slides get 3, 7, 3. An animated picture uses
// up its turn although it appears without a transition.
int Slideshow::nextTransition(const Slide &slide)
{
    if (!options.useEffects || options.effects.isEmpty())
        return NoTransition;
    if (nextEffect >= options.effects.size())
        nextEffect = 0;
    const int effect = options.effects.at(nextEffect++);
    return slide.movie ? NoTransition : effect; // its frames begin at once
}

void Slideshow::present(const Slide &slide)
{
    waiting = false;
    // The file can't be shown, so the show goes on in the same direction. An entry with only a
    // sound has no path and isn't skipped.
    if (slide.picture.isNull() && !slide.request.path.isEmpty()) {
        unshowable += slide.request.entry;
        return step(direction);
    }
    // An entry that failed in an earlier round and works now counts as showable again.
    unshowable -= slide.request.entry;
    const Entry &entry = entries.at(slide.request.entry);
    shown = slide;
    // The item has the pixels now; later only the text and the movie are needed, for the frames.
    shown.picture = QImage();
    item->setNextPixmap(QPixmap::fromImage(slide.picture), nextTransition(slide), options.effectDuration);
    setWindowTitle(entry.picture);
    scene.setSceneRect(item->boundingRect());
    fitItemInView(view, item);
    if (MyMovie *movie = shown.movie.get()) {
        connect(movie, &MyMovie::frameChanged, this, &Slideshow::onMovieFrameChanged);
        connect(movie, &MyMovie::ended, this, &Slideshow::onMovieFinished);
        movie->start();
    }
    if (!entry.sound.isEmpty())
        playSound(entry.sound, false);
    readAhead();
}

void Slideshow::readAhead()
{
    const int next = position + direction;
    // value() yields -1 past either end of the round. With loop on, the entry then comes from the
    // round that advance() will take over, so it is the right one in random order too.
    int entry = order.value(next, -1);
    if (entry < 0 && options.loop)
        entry = direction == Forward ? followingOrder.first() : followingOrder.last();
    if (entry >= 0 && !(ahead.request == requestFor(entry)))
        loader->load(requestFor(entry));
}

void Slideshow::onAnimationFinished()
{
    // The item takes on the bounds of the new picture only when the change ends, so it is fitted
    // again.
    fitItemInView(view, item);
    if (item->isChanging())
        return; // a key was quicker than this signal
    // Stay means that nothing was asked for. For a movie the timer starts in onMovieFinished(),
    // after it has played through once.
    if (const Step next = std::exchange(pendingStep, Stay))
        step(next);
    else if (!shown.movie)
        startTimer();
}

void Slideshow::startTimer()
{
    // A running timer is left alone, or a short movie that repeats would put the next slide off
    // each time it ends. The bound of 1e6 seconds keeps the milliseconds within an int; 2.5 gives
    // 2500.
    if (options.useTimer && playing && !timer.isActive() && !waiting)
        timer.start(int(qBound(0.0, options.timer, 1e6) * 1000));
}

void Slideshow::onTimeout()
{
    step(Forward);
}

void Slideshow::onNextFile()
{
    stepWhenFree(Forward);
}

void Slideshow::onPreviousFile()
{
    stepWhenFree(Backward);
}

void Slideshow::onNextFile2()
{
    stepWhenFree(Forward, true);
}

void Slideshow::onPreviousFile2()
{
    stepWhenFree(Backward, true);
}

void Slideshow::onPlayPause()
{
    if (!options.useTimer)
        return onNextFile();
    // Switched on while nothing is changing, the show moves to the next picture at once and not
    // after a full interval.
    playing = !playing;
    if (item->isChanging() || waiting)
        pendingStep = Stay; // the end of the transition goes by what was asked for last
    else if (playing)
        timer.start(0);
    else
        timer.stop();
}

void Slideshow::onInfo()
{
    options.showInfo = !options.showInfo;
    // The text is part of the rendered picture, so the same entry is asked for again with the
    // other withText.
    if (position >= 0)
        step(Stay);
}

void Slideshow::onMovieFrameChanged(int)
{
    // Frames are rendered here on the GUI thread in the same way as the slide, so size, background
    // and text agree with it. The text was expanded by the loader and is used again.
    const SlideRenderer show = renderer();
    item->replacePixmap(QPixmap::fromImage(show.render(shown.movie->currentBitmap(), shown.text, options.showInfo)));
}

void Slideshow::onMovieFinished()
{
    // The movie repeats until the show moves on; the timer counts from the end of its first pass.
    shown.movie->start();
    startTimer();
}

void Slideshow::playSound(const QString &path, bool repeat)
{
    // One SoundTrack serves both the background sound and those of the entries, and is made when
    // first needed.
    if (!sound)
        sound = std::make_unique<SoundTrack>();
    sound->play(path, repeat);
}

void Slideshow::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // view is already set at the first resize, because the constructor calls createView() before
    // placeWindow().
    fitItemInView(view, item);
}

// Whoever changes to another window with Alt and Tab doesn't want the next picture.
static bool isModifier(const QEvent *event)
{
    // The cast is unchecked, so the caller has to test for a key event first. In Qt the codes from
    // Shift to ScrollLock follow one another and take in Control, Meta, Alt and the other locks.
    const int key = static_cast<const QKeyEvent *>(event)->key();
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr || key == Qt::Key_Super_L
        || key == Qt::Key_Super_R;
}

bool Slideshow::eventFilter(QObject *watched, QEvent *event)
{
    const bool isMouse = watched == view->viewport();
    if (isMouse && event->type() == QEvent::MouseButtonPress) {
        // The window is dragged by hand only if it has no title bar, isn't fullscreen and the
        // platform doesn't take over the move, which is asked last.
        dragging = !options.fullScreen && !options.titleBar && !platform::moveWithMouse(this);
        dragOrigin = QCursor::pos();
    } else if (isMouse && event->type() == QEvent::MouseButtonRelease) {
        dragging = false;
    } else if (isMouse && event->type() == QEvent::MouseMove && dragging) {
        dragWindow();
    }

    const bool isPress
        = isMouse ? event->type() == QEvent::MouseButtonPress : event->type() == QEvent::KeyPress && !isModifier(event);
    // Without the timer, any mouse button or key other than a modifier moves the show on, and the
    // view doesn't get to see the press.
    if (options.useTimer || !isPress)
        return QWidget::eventFilter(watched, event);
    onNextFile();
    return true;
}

void Slideshow::dragWindow()
{
    const QPoint place = QCursor::pos();
    // Moves by the way made since the last event: from 100, 100 to 110, 105 the window shifts by
    // 10 and 5, and the new place becomes the origin. Global coordinates are needed, as the window
    // itself moves under the mouse.
    move(pos() + place - std::exchange(dragOrigin, place));
}

#include "moc_slideshow.cpp"
