// The pages for what is not an image.
#include "views/picture/myview.h"

#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/viewsettings.h"
#include "image/strangepictures.h"
#include "image/zovfrontend.h"
#include "platform/trace.h"
#include "views/media/framefile.h"
#include "views/media/mediaplayer.h"
#include "views/media/mediaplayermdk.h"
#include "widgets/diskanswer.h"
#include "widgets/touchpad.h"

#include <QDir>
#include <QSvgWidget>
#include <QTextBrowser>
#include <QTextStream>

// Laying out more than this would freeze the window for many seconds.
static const qint64 mostCharactersShown = 8 * 1024 * 1024;

// This is 64 MiB, or 67,108,864 bytes. readPageFile still reads a file of exactly this size and
// gives an empty array for a larger one.
static const qint64 largestPageFile = 64 << 20;

// Null when the file can't be read.
static QString readText(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QTextStream stream(&file);
    const QString text = stream.read(mostCharactersShown);
    // Callers take a null string to mean that the file couldn't be read, so an empty file has to
    // give an empty string that isn't null; putting "" in front does that. Text that was cut at
    // the limit ends in a line of three dots.
    return stream.atEnd() ? "" + text : text + "\n...";
}

// Qt lays out a line as a whole, which takes minutes for a file without breaks.
static QString withShortLines(const QString &text)
{
    const int longestLine = 5000;
    QString result;
    // At most one break is added for each full part, so this room is enough and the string doesn't
    // grow inside the loop.
    result.reserve(text.size() + text.size() / longestLine);
    for (int start = 0; start < text.size(); start += longestLine) {
        const QString part = text.mid(start, longestLine);
        result += part;
        // A text of 12,000 characters without breaks is taken as parts of 5000, 5000 and 2000, and
        // gets a break after the first two. A part that has a break of its own gets none, so a
        // line can still reach 9999 characters: 4999 after a break that opens one part, then a
        // whole part without any.
        if (part.size() == longestLine && !part.contains('\n'))
            result += '\n';
    }
    return result;
}

static QByteArray readPageFile(const QString &folder, const QUrl &link)
{
    // A link without a scheme is a path relative to the folder. Schemes other than file, such as
    // http, leave the path null; that resolves to the folder itself, which fails the isFile test
    // below.
    const QString path = link.isLocalFile() ? link.toLocalFile() : link.scheme().isEmpty() ? link.path() : QString();
    // The canonical path has symbolic links and ".." resolved, so the comparison below sees where
    // the file really lies. It is empty for a file that doesn't exist.
    const QFileInfo info(QFileInfo(QDir(folder), path).canonicalFilePath());
    QFile file(info.filePath());
    // The slash keeps /a/pics from matching /a/pics2/x.png. Files in subfolders do belong.
    const bool belongs = info.isFile() && info.filePath().startsWith(QDir(folder).canonicalPath() + '/');
    return belongs && info.size() <= largestPageFile && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

namespace {

// A page gets the files of its own folder, and no others.
class WebPage : public QTextBrowser {
public:
    using QTextBrowser::QTextBrowser;

    QVariant loadResource(int type, const QUrl &link) override
    {
        // The folder and the link are copied into the lambda, so the read itself never touches the
        // widget. The folder is the first search path, which openDocument sets for each page.
        const auto read = [folder = searchPaths().value(0), link] { return readPageFile(folder, link); };
        if (type != QTextDocument::ImageResource)
            return askDiskBriefly(read).value_or(QByteArray());
        // A data link carries its picture within itself and needs no file. Other links go through
        // readPageFile, with its limits on folder and size.
        QImage picture = link.scheme() == "data" ? pictureInLink(link.toString(QUrl::FullyDecoded))
                                                 : plainPicture(askDiskBriefly(read).value_or(QByteArray()));
        // Without a picture, Qt would open the file by itself.
        if (picture.isNull()) {
            picture = QImage(1, 1, QImage::Format_ARGB32);
            // A new QImage has undefined pixels until it is filled.
            picture.fill(Qt::transparent);
        }
        return picture;
    }
};

} // namespace

// Returns false when the file has no readable info or names no film. Nothing has been cleared by
// then, so the caller can try the file as something else.
bool MyView::openFrameSidecar(const QString &file)
{
    ZovFileInfo info;
    QString film;
    qint64 position = 0;
    if (!ZOV::loadInfo(file, info, true) || !readFrameSource(info.info.metadata, &film, &position))
        return false;
    clear();
    openMedia(file, film, position);
    return true;
}

// Runs when the first film is opened. The kind of player is chosen here once, and openMedia reuses
// that player from then on.
void MyView::createMediaPage()
{
    if (AppSettings::instance()->useInternalVideoPlayer)
        mediaPage = new MediaPlayerMDK(this);
    else
        mediaPage = new MediaPlayer(this);
    connect(mediaPage, &MediaPlayerBase::mouseWheel, this, &MyView::mouseWheel);
    connect(mediaPage, &MediaPlayerBase::doubleClicked, this, &MyView::doubleClicked);
    connect(mediaPage, &MediaPlayerBase::middleClicked, this, &MyView::middleClicked);
    connect(mediaPage, &MediaPlayerBase::enterKeyPressed, this, &MyView::enterKeyPressed);
    connect(mediaPage, &MediaPlayerBase::videoEnded, this, &MyView::videoEnded);
    connect(mediaPage, &MediaPlayerBase::leftKeyPressed, this, &MyView::leftKeyPressed);
    connect(mediaPage, &MediaPlayerBase::rightKeyPressed, this, &MyView::rightKeyPressed);
    connect(mediaPage, &MediaPlayerBase::upKeyPressed, this, &MyView::upKeyPressed);
    connect(mediaPage, &MediaPlayerBase::downKeyPressed, this, &MyView::downKeyPressed);
    // Volume and playbar may have been set before there was a player, so the remembered values are
    // handed over now.
    mediaPage->setVolumeLevel(storedVolume);
    mediaPage->setPlaybarVisible(showsPlaybar);
    addWidget(mediaPage);
}

// For a frame file `file` is the still, and `media` the film that it names.
void MyView::openMedia(const QString &file, const QString &media, qint64 startPosition)
{
    platform::trace("OPEN player %s\n", qPrintable(media));
    if (!mediaPage)
        createMediaPage();
    currentFile = file;
    setCurrentWidget(mediaPage);
    mediaPage->setMedia(media, startPosition, loopVideo, autoPlay);
    emit loaded(file, true);
}

// Tries SVG, then a web page, then plain text, and makes each page widget on first use. On false,
// the page in sight has not been changed.
bool MyView::openDocument(const QString &file)
{
    const bool isFile = askDiskBriefly([file] { return QFileInfo(file).isFile(); }).value_or(false);
    const uint kind = isFile ? FileTypeManager::instance()->typeOf(file) : 0;
    const bool isText = kind & (FileTypeManager::WebPage | FileTypeManager::Text);
    // The text is read once for both branches below. A null string stands for a failed read and
    // leads to false, while an empty file is shown as an empty page. A web page that isSimplePage
    // turns down is shown as its source text.
    const QString text = isText ? askDisk([file] { return readText(file); }).value_or(QString()) : QString();
    if (kind & FileTypeManager::Svg) {
        if (!svgPage)
            addWidget(svgPage = new QSvgWidget(this));
        svgPage->load(askDisk([file] { return readSvg(file); }).value_or(QByteArray()));
        setCurrentWidget(svgPage);
    } else if (kind & FileTypeManager::WebPage && !text.isNull() && isSimplePage(text)) {
        if (!webPage) {
            addTextPage(webPage = new WebPage(this));
            // Without this, a click on a link would make the browser replace the page with the
            // link's target.
            webPage->setOpenLinks(false);
        }
        // Must come before setHtml, because loadResource looks up the page's pictures and styles
        // in this folder.
        webPage->setSearchPaths({ QFileInfo(file).absolutePath() });
        webPage->setHtml(text);
        setCurrentWidget(webPage);
    } else if (isText && !text.isNull()) {
        if (!textPage)
            addTextPage(textPage = new QTextEdit(this));
        textPage->setPlainText(withShortLines(text));
        setCurrentWidget(textPage);
    } else {
        return false;
    }
    return true;
}

void MyView::addTextPage(QTextEdit *page)
{
    page->setReadOnly(true);
    page->installEventFilter(this);
    // In a scroll area the wheel events arrive at the viewport and the key events at the page, so
    // both are watched.
    page->viewport()->installEventFilter(this);
    addWidget(page);
}

void MyView::clearPages()
{
    currentFile.clear();
    if (textPage)
        textPage->clear();
    if (webPage)
        webPage->clear();
    if (svgPage)
        svgPage->load(QByteArray());
    // A player that isn't the page in sight is left alone.
    if (isMediaShown())
        mediaPage->clearMedia();
}

// Watches the text pages, which would keep the keys that turn to another file.
bool MyView::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Wheel) {
        const auto *wheel = static_cast<QWheelEvent *>(event);
        // With a modifier held, or with another wheel action set, the event goes on to the text
        // page, which handles it itself.
        if (wheel->modifiers() == Qt::NoModifier && ViewSettings::instance()->wheelAction == 0) {
            event->accept(); // or it comes once more, by way of the page around the text
            if (const int step = photoStep(wheel))
                emit mouseWheel(step);
            return true;
        }
    } else if (event->type() == QEvent::KeyPress) {
        // Up, Down and the paging keys are not taken here, so they go on scrolling the text.
        switch (static_cast<QKeyEvent *>(event)->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            emit enterKeyPressed();
            return true;
        case Qt::Key_Left:
            emit leftKeyPressed();
            return true;
        case Qt::Key_Right:
            emit rightKeyPressed();
            return true;
        }
    }
    return QStackedWidget::eventFilter(watched, event);
}

bool MyView::isMediaShown() const
{
    return mediaPage && currentWidget() == mediaPage;
}

void MyView::pauseMedia()
{
    if (isMediaShown())
        mediaPage->pause();
}

void MyView::playVideoToggle()
{
    if (isMediaShown())
        mediaPage->playPause();
}

double MyView::volume() const
{
    // Once there is a player it knows the volume best; storedVolume only counts until then.
    return mediaPage ? mediaPage->volume() : storedVolume;
}

bool MyView::playbarVisible() const
{
    return mediaPage ? mediaPage->isPlaybarVisible() : showsPlaybar;
}

void MyView::setPlaybarVisible(bool visible)
{
    // Remembered even without a player, as createMediaPage hands it to the one it makes.
    showsPlaybar = visible;
    if (mediaPage)
        mediaPage->setPlaybarVisible(visible);
}
