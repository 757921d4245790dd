/*
 * Finds out what a command has done by describing the whole state of the program as named strings
 * before and after it. begin() takes the first snapshot and listens for signals that say something
 * was read again; effects() takes a second one and names the facts that differ, after the events
 * noted in between. Meanwhile the event filter notes each dialog or menu that shows up and closes
 * it a moment later, and the handlers for addresses note them instead of opening them. So begin()
 * has to come before the command, and effects() after it.
 */
#include "tests/app/commands/witness.h"

#include "browser/browserwindow.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/thumbnails/thumbloader.h"
#include "tests/app/commands/commandwalk.h"
#include "tests/app/commands/stage.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/quickslideshow.h"
#include "views/filelist/myhistogram.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/recentfilesmenu.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QClipboard>
#include <QDebug>
#include <QDesktopServices>
#include <QHeaderView>
#include <QTreeView>

using testing::Witness;

// The constructor and the destructor walk this same list, so that each handler that is set is also
// taken back.
static const char *const schemes[] = { "file", "http", "https", "mailto" };

// Streams the values into one string. The temporary QDebug goes at the end of its statement and
// has then written everything to `result`, so the return must stay a statement of its own.
template <typename... Values>
static QString text(const Values &...values)
{
    QString result;
    (QDebug(&result) << ... << values);
    return result;
}

// Labels and bars of progress come and go by themselves.
static QString layoutOf(const QWidget *widget)
{
    if (widget->inherits("QLabel") || widget->inherits("QScrollBar") || widget->inherits("QMenu"))
        return {};
    // No address or object name goes in, so a child that is built anew with the same class and
    // size counts as unchanged.
    QString layout = text(widget->metaObject()->className(), widget->size());
    if (auto *bar = qobject_cast<const QTabBar *>(widget))
        layout += text(bar->count(), bar->currentIndex(), bar->shape(), bar->tabRect(0));
    if (auto *header = qobject_cast<const QHeaderView *>(widget))
        layout += text(header->hiddenSectionCount());
    // The folder tree fills in its own time.
    if (auto *tree = qobject_cast<const QTreeView *>(widget);
        tree && !tree->inherits("MyFolderView") && tree->model()) {
        // One dash for each row that can be reached, and indexBelow() steps only into expanded
        // branches: opening a branch with three children adds three dashes.
        for (QModelIndex row = tree->model()->index(0, 0, tree->rootIndex()); row.isValid();
             row = tree->indexBelow(row))
            layout += '-';
    }
    // The bar's own size counts, but not what is in it.
    if (widget->inherits("QStatusBar"))
        return layout;
    // Only direct children, as the recursion takes care of the deeper ones. Hidden ones are left
    // out, so showing or hiding a panel changes the result.
    for (const QWidget *child : widget->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly)) {
        if (child->isVisible())
            layout += layoutOf(child);
    }
    return layout;
}

// A hash over keys and values together, so a new key changes it as well as a new value.
static QString valuesOf(const QSettings &settings)
{
    QByteArray values;
    QDataStream out(&values, QIODevice::WriteOnly);
    for (const QString &key : settings.allKeys())
        out << key << settings.value(key);
    return QString::number(qHash(values));
}

// The objects are saved into a scratch file as well as reading the stored settings, so a change
// counts even if it is only in memory so far. The hash must be taken before clear() empties the
// records.
static QString allSettings()
{
    // Never written: it is empty again before it goes.
    QSettings records(QDir::temp().filePath("records.ini"), QSettings::IniFormat);
    AppSettings::instance()->save(records);
    MyThumbSettings::instance()->save(records);
    ViewSettings::instance()->save(records);
    RecentFilesMenu::instance()->save(records);
    const QString values = valuesOf(records) + valuesOf(AppSettings::instance()->settings());
    records.clear();
    return values + text(ViewSettings::instance()->savedSelection);
}

// Time of writing instead of content: a layout that is saved again unchanged is an effect too.
static QString savedLayouts()
{
    QString files;
    for (const QFileInfo &file : QDir(AppSettings::instance()->userDataFolder()).entryInfoList({ "layout*.dat" }))
        files += text(file.fileName(), file.lastModified());
    return files;
}

// The names are in the order of the model, so sorting in another way is a change, just like
// filtering.
static QString listOf(const MyThumbView *list)
{
    const ItemModel *model = list->model();
    QString rows = text(list->pathname(), model->mode(), model->filterFlags(), model->quickColorLabel());
    for (const ItemData *item : model->visibleItems())
        rows += item->fileName();
    return rows;
}

static QString pixelsOf(const MyBitmapView *view)
{
    const Bitmap &bitmap = view->bitmap();
    if (bitmap.isNull() || view->isAnimationPlaying())
        return text(view->isAnimationPlaying());
    return text(view->currentPage(), bitmap.size(), bitmap.depth(),
        qHashBits(bitmap.bits(), size_t(bitmap.bytesPerLine()) * bitmap.height()));
}

// How the picture is shown, apart from its pixels, so that zooming is reported as "presentation"
// and not as a change of the picture.
static QString presentationOf(const MyView *host)
{
    const MyBitmapView *view = host->bitmapView();
    return text(host->fitMode(), host->isZoomLocked(), view->fitMode(), view->zoomX(), view->scrollPosition(),
        view->channelMode(), view->useTransparentIndex(), view->useChecker(), view->showGrid(), view->isTiled(),
        view->interactionFlags(), view->guideLines());
}

Witness::Witness(const Stage &stage)
    : stage(stage)
{
    // On the application object the filter sees the events of every widget, also of dialogs that
    // do not exist yet.
    qApp->installEventFilter(this);
    for (const char *scheme : schemes)
        QDesktopServices::setUrlHandler(scheme, this, "onUrl");
    // Lasts as long as the Witness and is not in `connections`, so begin() leaves it alone.
    connect(QApplication::clipboard(), &QClipboard::dataChanged, this, [this] { happened.append("clipboard"); });
}

Witness::~Witness()
{
    for (const char *scheme : schemes)
        QDesktopServices::unsetUrlHandler(scheme);
}

Witness::Facts Witness::facts() const
{
    const QWidget *window = stage.frontWindow();
    // The pointer is part of the first fact: another window in front is a change even if it looks
    // the same.
    Facts facts = {
        { "window", text(window, window->isVisible(), window->windowFlags(), window->windowState()) },
        { "layout", layoutOf(window) },
        { "focus", text(window->focusWidget()) },
        { "files", stage.contents() },
        { "marks", stage.marks() },
        { "catalog", text(CDB::instance()->getTagTree(false).size(), CDB::instance()->getAlbums().size()) },
        { "settings", allSettings() + savedLayouts() },
    };
    if (const BrowserWindow *browser = stage.browser()) {
        facts["list"] = listOf(browser->thumbView());
        facts["selected files"] = text(selectedRowNumbers(browser->thumbView()->selectionModel()));
    }
    if (const MyView *host = stage.view()) {
        const MyBitmapView *view = host->bitmapView();
        facts["shown file"] = host->fileName();
        facts["pixels"] = pixelsOf(view);
        facts["presentation"] = presentationOf(host);
        facts["selection"] = text(view->selectionRect(), view->ratioMode(), view->selectionOrientation());
    }
    if (const AbstractViewWindow *viewer = stage.viewer())
        facts["viewer"] = text(viewer->isModified(), viewer->slideShow()->isRunning());
    // Histograms are compared by a picture of them. Several are added up in one fact, and without
    // a visible one there is no such fact.
    for (MyHistogram *histogram : window->findChildren<MyHistogram *>()) {
        if (const QImage plot = histogram->isVisible() ? histogram->grab().toImage() : QImage(); !plot.isNull())
            facts["histogram"] += text(qHashBits(plot.bits(), plot.sizeInBytes()));
    }
    return facts;
}

// Without judging there is no snapshot to compare with, so what effects() answers then means
// nothing. The connections are made anew each time, as another view or model may be in front by
// now.
void Witness::begin(bool judging)
{
    before = judging ? facts() : Facts();
    happened.clear();
    cancelled = false;

    // Reading again what has not changed leaves no other trace.
    for (const QMetaObject::Connection &connection : std::exchange(connections, {}))
        disconnect(connection);
    const auto note = [this](auto *sender, auto signal, const char *what) {
        connections.append(connect(sender, signal, this, [=] { happened.append(what); }));
    };
    note(stage.view(), &MyView::loaded, "file read");
    if (const BrowserWindow *browser = stage.browser()) {
        note(browser->thumbView()->model(), &ItemModel::modelReset, "folder read");
        note(browser->thumbView()->model()->loaderObject(), &ThumbLoaderThread::loaded, "thumbnail read");
    }
}

QStringList Witness::effects() const
{
    QStringList effects = happened;
    const Facts now = facts();
    // A fact that had no value before is compared with an empty string, so it is reported once it
    // has any content.
    for (auto fact = now.cbegin(); fact != now.cend(); ++fact) {
        if (fact.value() != before.value(fact.key()))
            effects.append(fact.key());
    }
    // A folder with many files would otherwise give "thumbnail read" once for each of them.
    effects.removeDuplicates();
    return effects;
}

// QDesktopServices calls this by the name given in the constructor. It must stay a slot with that
// name, which the compiler does not check.
void Witness::onUrl(const QUrl &url)
{
    happened.append("opens " + url.toString());
}

// Only watches: it answers false, so each event goes on to its receiver.
bool Witness::eventFilter(QObject *watched, QEvent *event)
{
    // Windows that show progress end by themselves.
    auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(watched) : nullptr;
    // Closing waits until the Show event is dealt with and the event loop runs again, which may be
    // the dialog's own. With the window as context, nothing is called if it is deleted before
    // that.
    if (window && window->isWindow() && (window->inherits("QDialog") || window->inherits("QMenu"))
        && !window->inherits("MyProgressThreadDialog") && !window->inherits("QtCopyDialog") && !isWalkedMenu(window))
        QTimer::singleShot(0, window, [this, window] { cancel(window); });
    return false;
}

void Witness::cancel(QWidget *window)
{
    // It may have closed by itself between the event and the timer.
    if (!window->isVisible())
        return;
    const auto *box = qobject_cast<QMessageBox *>(window);
    // A message box is told by its text, another window by its title. trimmed() removes the space
    // that QDebug puts after each value.
    happened.append(text(window->metaObject()->className(), box ? box->text() : window->windowTitle()).trimmed());
    // A message with nothing but OK tells what was done; there is nothing to cancel.
    cancelled |= !box || box->standardButtons() != QMessageBox::Ok;
    // The window would be gone before the screen asks for its picture.
    window->grab();
    // A message box without an escape button ignores close(), and exec() would go on waiting;
    // reject() ends it all the same.
    auto *dialog = qobject_cast<QDialog *>(window);
    if (!window->close() && dialog)
        dialog->reject();
}

#include "moc_witness.cpp"
