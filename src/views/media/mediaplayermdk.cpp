#include "views/media/mediaplayermdk.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "views/files/savefiledialog.h"
#include "views/media/framefile.h"
#include "views/media/qmdkwidget.h"
#include "views/picture/volumebutton.h"

#include <QMenu>

MediaPlayerMDK::MediaPlayerMDK(QWidget *parent)
    : MediaPlayerBase(parent)
    , videoWidget(new QMDKWidget(nullptr, AppSettings::instance()->debug > 1))
{
    setupControls(videoWidget);
    connect(videoWidget, &QMDKWidget::started, this, [this] { showPlaying(true); });
    connect(videoWidget, &QMDKWidget::paused, this, [this] { showPlaying(false); });
    connect(videoWidget, &QMDKWidget::stopped, this, [this] { showPlaying(false); });
    connect(videoWidget, &QMDKWidget::ended, this, &MediaPlayerMDK::videoEnded);
    connect(videoWidget, &QMDKWidget::failed, this, &MediaPlayerMDK::showFailure);
    connect(videoWidget, &QMDKWidget::codecMissing, this, [this](bool ofPicture) {
        showNotice(ofPicture ? tr("The picture cannot be shown: its codec is missing.")
                             : tr("The sound cannot be played: its codec is missing."));
    });
    connect(videoWidget, &QMDKWidget::durationChanged, this, &MediaPlayerMDK::onUpdateDuration);
    connect(videoWidget, &QMDKWidget::positionChanged, this, &MediaPlayerMDK::onUpdatePosition);
    connect(videoWidget, &QMDKWidget::doubleClicked, this, &MediaPlayerMDK::doubleClicked);
    // Queued, so that no dialog runs inside the engine's callback.
    connect(videoWidget, &QMDKWidget::imageCaptured, this, &MediaPlayerMDK::onImageCaptured, Qt::QueuedConnection);
    MediaPlayerMDK::setVolume(volumeButton->volume());
}

void MediaPlayerMDK::setMedia(const QString &path, qint64 startMs, bool loop, bool autoplay)
{
    resetControls(path);
    videoWidget->setLoop(loop);
    videoWidget->setMedia(path, !autoplay, startMs);
    if (autoplay)
        play();
}

void MediaPlayerMDK::clearMedia()
{
    stop();
}

void MediaPlayerMDK::play()
{
    if (videoWidget->duration() > 0 && videoWidget->position() >= videoWidget->duration())
        setPosition(0);
    videoWidget->play();
}

void MediaPlayerMDK::pause()
{
    videoWidget->pause();
}

void MediaPlayerMDK::stop()
{
    videoWidget->stop();
}

void MediaPlayerMDK::setPosition(qulonglong ms)
{
    // Under a moving slider key frames are fast enough; where it rests, the user wants that very moment.
    videoWidget->seek(qint64(ms), !isSeeking());
}

void MediaPlayerMDK::rewind()
{
    setPosition(0);
    if (videoWidget->isStopped())
        play();
}

void MediaPlayerMDK::playPause()
{
    videoWidget->isPlaying() ? pause() : play();
}

void MediaPlayerMDK::setVolume(int value)
{
    videoWidget->setVolume(value / 100.0f);
    volumeButton->setToolTip(QString::number(value));
}

void MediaPlayerMDK::addFrameActions(QMenu *menu)
{
    const bool paused = videoWidget->isPaused();
    menu->addAction(tr("Extract current frame"), this, [this] { videoWidget->snapshot(true); })->setEnabled(paused);
    menu->addAction(tr("Save frame as..."), this, [this] { videoWidget->snapshot(false); })->setEnabled(paused);
}

void MediaPlayerMDK::onImageCaptured(const QImage &image, bool extract)
{
    const Bitmap frame = Bitmap::fromImage(image.convertToFormat(QImage::Format_RGB32));
    const QString film = videoWidget->mediaPath();
    if (frame.isNull() || extract)
        return saveFrame([=, position = videoWidget->position()] { return writeFrameFile(frame, film, position); });

    const QPointer<MediaPlayerMDK> alive = this;
    int format = knownFormatIndex(KnownFormat::Jpeg);
    const auto target = chooseExportTarget(this, { film, frame.zovBitmap() }, film, format);
    if (!target || !alive)
        return;
    saveFrame([=] {
        const bool saved = ZOV::saveWithSettings(target->path, target->as, frame.zovBitmap(), format,
                               LoadOptions::instance()->copySettings)
            == ZOV_OK;
        if (saved)
            target->forgetReplaced();
        return saved;
    });
}

#include "moc_mediaplayermdk.cpp"
