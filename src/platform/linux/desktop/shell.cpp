/*
 * Does the desktop's file chores: opening with the default or another program, moving to the
 * trash, showing items in the file manager, and a menu and properties window. The file manager is
 * asked over D-Bus first, and when it doesn't answer, a plainer way of Qt's or a dialog built here
 * takes over. Trashing wraps Qt's own function in checks before and repairs after, so that a
 * failed move is undone where possible and a restored file gets its old name. The menu ties these
 * functions together by calling them for the paths it was opened with.
 */
#include "platform/shell.h"

#include "platform/fileaddress.h"
#include "platform/filecopy.h"
#include "platform/linux/desktop/bus.h"
#include "platform/linux/desktop/desktopentry.h"
#include "platform/volumes.h"
#include "platform/wholefile.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QDialog>
#include <QDialogButtonBox>
#include <QDir>
#include <QFormLayout>
#include <QLabel>
#include <QLocale>
#include <QMenu>
#include <QMimeDatabase>
#include <QStandardPaths>
#include <QUrl>

#include <unistd.h>

namespace {
// Gives the free functions here a tr() with the context "Shell"; translations are found under that
// name.
struct Shell {
    Q_DECLARE_TR_FUNCTIONS(Shell)
};
} // namespace

static QUrl urlOf(const QString &path)
{
    return platform::fileAddress(QFileInfo(path).absoluteFilePath());
}

static QVector<platform::DesktopEntry> otherEntriesFor(const QMimeType &type)
{
    // The order of the list is kept, as openWithVerb() takes the first match from it.
    auto entries = platform::applicationsFor(type.name(), true);
    // Without its terminal a program would start unseen.
    const auto isUnfit
        = [](const platform::DesktopEntry &entry) { return entry.id.startsWith("vistoria") || entry.needsTerminal; };
    entries.erase(std::remove_if(entries.begin(), entries.end(), isUnfit), entries.end());
    return entries;
}

QVector<platform::Application> platform::otherApplicationsFor(const QString &path)
{
    QVector<Application> applications;
    for (const DesktopEntry &entry : otherEntriesFor(mimeTypeByName(path)))
        applications.append({ entry.id, entry.name, QIcon::fromTheme(entry.icon) });
    return applications;
}

bool platform::openWithApplication(const QString &id, const QStringList &paths)
{
    // The entry is looked up again by its id, so it is read as it is now, not as it was when the
    // list was made.
    return DesktopEntry::read(QStandardPaths::locate(QStandardPaths::ApplicationsLocation, id)).start(paths);
}

static bool askFileManager(const QString &method, const QStringList &paths)
{
    QStringList addresses;
    for (const QString &path : paths)
        addresses.append(urlOf(path).toString(QUrl::FullyEncoded));
    const QString service = "org.freedesktop.FileManager1";
    // False means that no file manager has answered, and callers then use their own way. The last
    // argument is the startup id, left empty.
    return platform::isAnswer(platform::callService(QDBusConnection::sessionBus(), service,
        "/org/freedesktop/FileManager1", service, method, { addresses, QString() }));
}

// Qt 5 notes the old place as it is, but file managers decode it like an address: "50%.jpg" could
// not be restored, and "a%20b.jpg" would come back under another name.
static QByteArray withEscapedPlace(QByteArray note, const QString &notedPath, const QString &oldPath)
{
    // A file "/p/50%.jpg" is noted as "/p/50%25.jpg"; slashes stay as they are. The line breaks on
    // both sides make the whole line match, not just the beginning of a longer path. Putting in
    // oldPath also brings back the full name of a file that was shortened for the move.
    return note.replace("\nPath=" + QFile::encodeName(notedPath) + '\n',
        "\nPath=" + QFile::encodeName(oldPath).toPercentEncoding("/") + '\n');
}

// Qt 5 tries for ever when a name leaves no room for its own number and ".trashinfo".
static QString placeWithShortName(const QString &place)
{
    const QString name = place.mid(place.lastIndexOf('/') + 1);
    // The limit counts encoded bytes, not characters. Common file systems allow 255: with 240 for
    // the name and 10 for ".trashinfo", 5 remain for a number.
    const bool fits = QFile::encodeName(name).size() <= 240;
    // The new name has 50 + 3 + 20 = 73 characters. In UTF-8 each takes at most 3 bytes, so 219 at
    // most, which fits. The end is kept for the sake of the suffix.
    return fits ? place : place.chopped(name.size()) + name.left(50) + "..." + name.right(20);
}

static QString noteOf(const QString &trashedPath)
{
    // "/t/files/a.jpg" has its note in "/t/files/../info/a.jpg.trashinfo".
    const QFileInfo trashed(trashedPath);
    return trashed.path() + "/../info/" + trashed.fileName() + ".trashinfo";
}

// Who empties a folder asks for each of its files, and the system's list of mounts is long.
static QString volumeRootOf(const QString &place)
{
    // Each thread has its own memory of the last folder, so no lock is needed.
    thread_local QString folder, root;
    thread_local QDeadlineTimer sameFor;
    const QString asked = place.left(place.lastIndexOf('/'));
    // The answer holds for one second and for one folder. A volume mounted or removed within that
    // second goes unnoticed until it is over.
    if (asked != folder || sameFor.hasExpired()) {
        root = platform::volumeRoot(place);
        folder = asked;
        sameFor.setRemainingTime(1000);
    }
    return root;
}

// Qt 5 also tries for ever when it may not write into a trash that is there: on a locked memory card,
// or when another user has made it.
static bool isTrashLocked(const QString &place)
{
    static const QString rootOfHome = platform::volumeRoot(QDir::homePath());
    const QString root = volumeRootOf(place), user = QString::number(getuid());
    QStringList folders{ QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash" };
    // For another volume, its own two folders come before the one in the home folder. With the
    // root "/media/card/" and user 1000 they are "/media/card/.Trash/1000" and
    // "/media/card/.Trash-1000". The root must end with a slash for this.
    if (root != rootOfHome)
        folders = QStringList{ root + ".Trash/" + user, root + ".Trash-" + user } + folders;
    // The first folder that exists decides, and it is locked when its "info" is there but not
    // writable. The home trash stays last in the list, because the check after the loop looks at
    // it: something that exists there but passed the loop isn't a folder.
    for (const QString &folder : qAsConst(folders)) {
        if (QFileInfo(folder).isDir())
            return QFileInfo(folder + "/info").isDir() && !QFileInfo(folder + "/info").isWritable();
    }
    // Where it can make no trash, Qt leaves folders in the current one.
    return root == rootOfHome && QFileInfo::exists(folders.last());
}

// Gives a name that is too long a shorter one, lets Qt move the file and then looks at what Qt
// did. Each false after the move comes with an attempt to put the file back under its full name.
static bool trashOne(const QString &path)
{
    // With a last "/", a link to a folder would stand for the folder behind it.
    const QString place = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    const QString shortPlace = placeWithShortName(place);
    const bool shortened = shortPlace != place;
    QString trashedPath;
    // The renaming must stay last: the other checks can then refuse without leaving anything to
    // undo.
    if (path.isEmpty() || isTrashLocked(place) || (shortened && !platform::renameEntry(place, shortPlace, false)))
        return false;
    if (!QFile::moveToTrash(shortPlace, &trashedPath)) {
        if (shortened)
            platform::renameEntry(shortPlace, place, false);
        return false;
    }

    QFile note(noteOf(trashedPath));
    // When it can make no trash folder, Qt takes the current one, where nobody would look.
    if (QDir::isRelativePath(trashedPath)) {
        // The file goes back first. After that rmdir removes the two folders only if they are
        // empty, so folders of the user's with these names keep their contents.
        platform::renameEntry(trashedPath, place, false);
        note.remove();
        QDir().rmdir("files");
        QDir().rmdir("info");
        return false;
    }
    // Without a readable note there is nothing to repair, but the file is in the trash, so this
    // counts as done.
    if (!note.open(QIODevice::ReadOnly))
        return true;
    // The date follows the path in a note, so a missing date also reveals one that was cut off.
    const QByteArray text = note.readAll(), escaped = withEscapedPlace(text, shortPlace, place);
    // On a full disk Qt leaves the note empty, and no file manager could bring the file back.
    if (!text.contains("\nDeletionDate=") && platform::renameEntry(trashedPath, place, false)) {
        // Reached only when the file is back in its old place. If it couldn't be brought back, the
        // note is kept and the move counts as done.
        note.remove();
        return false;
    }
    if (escaped != text)
        platform::writeWholeFile(note.fileName(), platform::WriteAs::ownFile(), escaped);
    return true;
}

// One failure doesn't stop the rest. done gets one value for each path, in the same order, and may
// be null. An empty list succeeds.
bool platform::moveToTrash(const QStringList &paths, QVector<bool> *done)
{
    // Qt makes the trash folder, but not the data folder that it lies in.
    QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    QVector<bool> moved;
    for (const QString &path : paths)
        moved.append(trashOne(path));
    if (done)
        *done = moved;
    return !moved.contains(false);
}

bool platform::openWithVerb(const QString &path, const QString &verb)
{
    const QMimeDatabase types;
    QMimeType type = types.mimeTypeForFile(path);
    // No program names this type, and the desktop opens an empty file as a text.
    if (type.name() == "application/x-zerosize")
        type = types.mimeTypeForName("text/plain");
    if (verb == "edit") {
        // The order of the programs counts before the order of the categories: the first program
        // with any of the four is started. When none has one, "edit" goes on to the default
        // program, as other verbs do.
        for (const DesktopEntry &entry : otherEntriesFor(type)) {
            for (const char *kind : { "RasterGraphics", "VectorGraphics", "2DGraphics", "TextEditor" }) {
                if (entry.categories.contains(kind))
                    return entry.start({ QFileInfo(path).absoluteFilePath() });
            }
        }
    }
    // The desktop's opener reports success also when no program is there for the file.
    const auto entries = applicationsFor(type.name(), true);
    // The opener is called in any case. The list only corrects its answer: without a program that
    // runs outside a terminal, the result is false.
    return QDesktopServices::openUrl(urlOf(path))
        && std::any_of(entries.begin(), entries.end(), [](const DesktopEntry &entry) { return !entry.needsTerminal; });
}

bool platform::showInFileManager(const QString &path)
{
    // The second way opens the folder that holds the item, without selecting it.
    return askFileManager("ShowItems", { path }) || QDesktopServices::openUrl(urlOf(QFileInfo(path).absolutePath()));
}

static QString modeText(QFile::Permissions permissions)
{
    // The order must stay read, write, execute for each group, because the letter comes from the
    // length so far: the fourth bit meets three characters, 3 % 3 is 0, so "r". Mode 644 becomes
    // "rw-r--r--".
    const QFile::Permission bits[] = { QFile::ReadOwner, QFile::WriteOwner, QFile::ExeOwner, QFile::ReadGroup,
        QFile::WriteGroup, QFile::ExeGroup, QFile::ReadOther, QFile::WriteOther, QFile::ExeOther };
    QString text;
    for (const QFile::Permission bit : bits)
        text += permissions & bit ? "rwx"[text.size() % 3] : '-';
    return text;
}

static QVector<QPair<QString, QString>> propertiesOf(const QStringList &paths)
{
    const QLocale locale;
    // A trailing slash would leave the name of a folder empty.
    const QFileInfo first(QDir::cleanPath(paths.first()));
    qint64 size = 0;
    // Folders count as 0; their contents aren't added up.
    for (const QString &path : paths)
        size += QFileInfo(path).isFile() ? QFileInfo(path).size() : 0;
    const QString sizeText = Shell::tr("%1 (%2 bytes)").arg(locale.formattedDataSize(size), locale.toString(size));
    if (paths.size() > 1)
        return { { Shell::tr("Items:"), locale.toString(paths.size()) }, { Shell::tr("Size:"), sizeText } };
    return {
        { Shell::tr("Name:"), first.fileName() },
        { Shell::tr("Location:"), first.absolutePath() },
        { Shell::tr("Type:"),
            first.isDir() ? QMimeDatabase().mimeTypeForName("inode/directory").comment()
                          : platform::typeName(first.filePath()) },
        { Shell::tr("Size:"), first.isFile() ? sizeText : QString() },
        { Shell::tr("Created:"), locale.toString(first.birthTime(), QLocale::ShortFormat) },
        { Shell::tr("Modified:"), locale.toString(first.lastModified(), QLocale::ShortFormat) },
        { Shell::tr("Accessed:"), locale.toString(first.lastRead(), QLocale::ShortFormat) },
        { Shell::tr("Owner:"), first.owner() },
        { Shell::tr("Permissions:"), modeText(first.permissions()) },
    };
}

bool platform::showProperties(const QStringList &paths, QWidget *parent)
{
    // propertiesOf() takes the first path, so the list mustn't be empty.
    if (paths.isEmpty())
        return false;
    if (askFileManager("ShowItemProperties", paths))
        return true;

    auto *dialog = new QDialog(parent);
    // show() returns at once, and the dialog deletes itself when it is closed.
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(Shell::tr("Properties"));
    auto *form = new QFormLayout(dialog);
    for (const auto &[name, text] : propertiesOf(paths)) {
        // Drops rows that don't apply, such as the size of a folder or a creation time that the
        // file system doesn't know.
        if (text.isEmpty())
            continue;
        auto *value = new QLabel(text);
        // A file name may look like markup: "<b>.jpg" must be shown as it is.
        value->setTextFormat(Qt::PlainText);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        form->addRow(name, value);
    }
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    form->addRow(buttons);
    dialog->show();
    return true;
}

void platform::showDesktopMenu(const QStringList &paths, const QPoint &globalPos, QWidget *parent)
{
    if (paths.isEmpty())
        return;
    auto *menu = new QMenu(parent);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // popup() returns while the menu is still open, so the actions hold their own copies of the
    // paths.
    menu->addAction(Shell::tr("Open"), menu, [paths] {
        for (const QString &path : paths)
            openWithVerb(path, "open");
    });
    QMenu *openWith = menu->addMenu(Shell::tr("Open With"));
    // The programs are chosen by the first path alone, but the chosen one gets all paths.
    for (const Application &application : otherApplicationsFor(paths.first())) {
        // A single "&" would mark a shortcut key and vanish: "R&D" is passed as "R&&D" and shown
        // as "R&D".
        openWith->addAction(application.icon, QString(application.name).replace('&', "&&"), menu,
            [id = application.id, paths] { openWithApplication(id, paths); });
    }
    openWith->setEnabled(!openWith->isEmpty());
    menu->addSeparator();
    menu->addAction(Shell::tr("Show in File Manager"), menu, [paths] { showInFileManager(paths.first()); });
    menu->addAction(Shell::tr("Properties"), menu, [paths, parent] { showProperties(paths, parent); });
    menu->popup(globalPos);
}

bool platform::hasHandlerFor(const QString &mimeType)
{
    return !applicationsFor(mimeType, false).isEmpty();
}

QString platform::programDescription(const QString &program)
{
    return applicationOf(program).name;
}

QString platform::programFilter()
{
    // Programs have no suffix of their own here, so the filter lets each name through.
    return "*";
}

QString platform::programFolder()
{
    return "/usr/bin";
}

QString platform::typeName(const QString &path)
{
    return mimeTypeByName(path).comment();
}
