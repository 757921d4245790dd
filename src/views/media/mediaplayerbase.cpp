#include "views/media/mediaplayerbase.h"

#include "core/displaytext.h"
#include "core/filetypemanager.h"
#include "core/icons.h"
#include "views/media/clickableslider.h"
#include "views/picture/volumebutton.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"
#include "widgets/touchpad.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QStyle>

MediaPlayerBase::MediaPlayerBase(QWidget *parent)
    : QWidget(parent)
    , playIcon(namedIcon("media-play.png"))
    , pauseIcon(namedIcon("media-pause.png"))
{
}

void MediaPlayerBase::setupControls(QWidget *content)
{
    installEventFilter(this);
    setFocusPolicy(Qt::WheelFocus);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &MediaPlayerBase::onShowContextMenu);

    // The picture stays shown below the message: a hidden one could not open the next medium.
    failureLabel = new QLabel(this);
    failureLabel->setAlignment(Qt::AlignCenter);
    failureLabel->setTextFormat(Qt::PlainText);
    failureLabel->setWordWrap(true);
    failureLabel->setMargin(8);
    failureLabel->hide();
    createPlaybar();

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(content, 2);
    layout->addWidget(failureLabel);
    layout->addWidget(playbar);
}

void MediaPlayerBase::createPlaybar()
{
    playbar = new QWidget(this);
    playbar->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
    rewindButton = new QPushButton(namedIcon("media-seek-backward.png"), QString());
    playPauseButton = new QPushButton(playIcon, QString());
    volumeButton = new VolumeButton(this);
    volumeButton->setIcon(style()->standardIcon(QStyle::SP_MediaVolume));
    volumeButton->setToolTip(tr("Adjust volume"));
    seekSlider = new ClickableSlider(Qt::Horizontal);
    timeLabel = new QLabel;

    auto *row = new QHBoxLayout(playbar);
    row->setContentsMargins(4, 0, 4, 0);
    const QWidgetList controls = { rewindButton, playPauseButton, volumeButton, seekSlider, timeLabel };
    for (QWidget *control : controls) {
        // The keys stay the viewer's after a click on the bar.
        control->setFocusPolicy(Qt::NoFocus);
        row->addWidget(control);
    }
    for (QPushButton *button : { rewindButton, playPauseButton })
        button->setEnabled(false);

    connect(rewindButton, &QPushButton::clicked, this, &MediaPlayerBase::rewind);
    connect(playPauseButton, &QPushButton::clicked, this, &MediaPlayerBase::playPause);
    connect(volumeButton, &VolumeButton::volumeChanged, this, &MediaPlayerBase::setVolume);
    connect(seekSlider, &QSlider::valueChanged, this, &MediaPlayerBase::setPosition);
}

bool MediaPlayerBase::isSeeking() const
{
    return seekSlider->isSliderDown();
}

void MediaPlayerBase::setVolumeLevel(double level)
{
    volumeButton->setVolume(int(level));
}

double MediaPlayerBase::volume() const
{
    return volumeButton->volume();
}

void MediaPlayerBase::setPlaybarVisible(bool visible)
{
    playbarVisible = visible;
    playbar->setVisible(visible);
}

void MediaPlayerBase::showPlaying(bool playing)
{
    playPauseButton->setIcon(playing ? pauseIcon : playIcon);
    playPauseButton->setEnabled(true);
    rewindButton->setEnabled(true);
    if (playing != bool(screenOn))
        screenOn = playing && isFilm ? std::make_unique<platform::ScreenOn>() : nullptr;
}

void MediaPlayerBase::showNotice(const QString &text)
{
    failureLabel->setText(text);
    failureLabel->show();
}

void MediaPlayerBase::showFailure(const QString &reason)
{
    showNotice(tr("This file cannot be played: %1").arg(reason));
    playPauseButton->setEnabled(false);
    rewindButton->setEnabled(false);
}

void MediaPlayerBase::resetControls(const QString &path)
{
    isFilm = !FileTypeManager::instance()->is(path, FileTypeManager::Audio);
    screenOn.reset();
    wasClicked = false;
    failureLabel->hide();
    onUpdateDuration(0);
    onUpdatePosition(0);
}

void MediaPlayerBase::saveFrame(const std::function<bool()> &save)
{
    const QPointer<MediaPlayerBase> alive = this;
    bool saved = false;
    runLongWork(tr("Saving the picture..."), [&](LongWork &) { saved = save(); });
    if (alive && !saved)
        showMessage(this, tr("Save"), tr("An error occurred during saving!"));
}

QString MediaPlayerBase::formatTime(qint64 ms)
{
    return formatDuration(ms);
}

void MediaPlayerBase::onUpdatePosition(qint64 ms)
{
    if (!seekSlider->isSliderDown()) {
        const QSignalBlocker blocker(seekSlider);
        seekSlider->setValue(int(qMin(ms, duration)));
    }
    timeLabel->setText(QString("%1 / %2").arg(formatTime(ms), formatTime(duration)));
}

void MediaPlayerBase::onUpdateDuration(qint64 ms)
{
    duration = std::clamp<qint64>(ms, 0, INT_MAX);
    const QSignalBlocker blocker(seekSlider);
    seekSlider->setRange(0, int(duration));
    seekSlider->setPageStep(int(duration / 100));
}

bool MediaPlayerBase::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Wheel:
        if (const int step = photoStep(static_cast<QWheelEvent *>(event)))
            emit mouseWheel(step);
        event->accept();
        return true;
    case QEvent::MouseButtonPress:
        wasClicked = true;
        return false;
    // The viewer's window takes Space for the next file.
    case QEvent::ShortcutOverride:
        event->setAccepted(wasClicked && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space);
        return event->isAccepted();
    case QEvent::MouseButtonDblClick:
        emit doubleClicked(static_cast<QMouseEvent *>(event)->buttons());
        event->accept();
        return true;
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent *>(event)->button() == Qt::MiddleButton)
            emit middleClicked();
        return false;
    case QEvent::KeyPress:
        onKeyPressed(static_cast<QKeyEvent *>(event)->key());
        return false;
    default:
        return false;
    }
}

void MediaPlayerBase::onKeyPressed(int key)
{
    switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return emit enterKeyPressed();
    case Qt::Key_Up:
        return emit upKeyPressed();
    case Qt::Key_Down:
        return emit downKeyPressed();
    case Qt::Key_Left:
        return emit leftKeyPressed();
    case Qt::Key_Right:
        return emit rightKeyPressed();
    case Qt::Key_Space:
        return playPause();
    }
}

void MediaPlayerBase::onShowContextMenu(const QPoint &point)
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction *showBar = menu->addAction(tr("Show playbar"), this, &MediaPlayerBase::setPlaybarVisible);
    showBar->setCheckable(true);
    showBar->setChecked(playbarVisible);
    addFrameActions(menu);
    menu->popup(mapToGlobal(point));
}

#include "moc_mediaplayerbase.cpp"
