/*
 * Reads, edits and writes the descriptions of one folder, held in memory as entries grouped by
 * lower-cased name. A path with a folder goes through enterFolderOf(), which loads that folder and
 * first writes the pending changes of the one before, so even a query can write. load() fills the
 * entries through parse() and parseLine(), and write() turns them back with serialize() when
 * something has changed. What load() learns about encoding and read errors decides how, and
 * whether, the file is written again.
 */
#include "disk/sidefiles/descriptionfile.h"

#include "core/mythumbsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/filestamp.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/wholefile.h"

#include <QRegularExpression>
#include <QTextCodec>

static const char byteOrderMark[] = "\xEF\xBB\xBF";
// U+0004 U+00C2 ends a line whose "\n" stand for line breaks.
static const char legacyMarker[] = "\x04\xC2";
// The same two characters in UTF-8. serialize() appends these, and where it then encodes in
// Windows-1252 they become the two bytes of legacyMarker.
static const char utf8Marker[] = "\x04\xC3\x82";

static bool takeSuffix(QByteArray &line, const char *suffix)
{
    if (!line.endsWith(suffix))
        return false;
    line.chop(int(strlen(suffix)));
    return true;
}

// Empty for a name that neither form can hold.
static QString nameField(const QString &name)
{
    if (name.contains('\n'))
        return QString();
    // A name that holds a quote can't stand in quotes. It is written bare, unless parseLine()
    // would then misread it: at a leading quote, or at a blank, where a bare name ends.
    if (!name.contains('"'))
        return '"' + name + '"';
    return name.startsWith('"') || name.contains(' ') || name.contains('\t') ? QString() : name;
}

DescriptionFile::DescriptionFile(const QString &firstFolder)
{
    load(firstFolder);
}

DescriptionFile::~DescriptionFile()
{
    save();
}

QString DescriptionFile::path() const
{
    return folder + descriptionFileName;
}

bool DescriptionFile::load(const QString &newFolder)
{
    const QString wanted = platform::withLastSlash(newFolder);
    if (newFolder.isEmpty() || wanted == folder)
        return false;
    // This must come before the entries are cleared and the folder changes, as write() uses both.
    // A failure is remembered for save(), since the entries are gone afterwards.
    changesLost |= !write();
    entries.clear();
    currentFile.clear();
    dirty = legacyCodePage = unreadable = false;
    folder = wanted;

    QFile file(path());
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly)) {
        // A missing file is simply a new one. One that exists but can't be opened must not be
        // overwritten, and write() refuses it.
        unreadable = file.exists();
        utf8 = MyThumbSettings::instance()->useUtf8ForDescription;
        return false;
    }
    parse(file.readAll());
    // After a read error the entries may be incomplete, so this blocks writing as well.
    unreadable = file.error() != QFile::NoError;
    return true;
}

void DescriptionFile::parse(QByteArray bytes)
{
    // Finds a codec by the byte-order mark alone. Text in another marked encoding is converted to
    // UTF-8 first, so that the lines below can be split and compared as bytes.
    QTextCodec *marked = QTextCodec::codecForUtfText(bytes, nullptr);
    utf8 = marked != nullptr;
    if (bytes.startsWith(byteOrderMark))
        bytes.remove(0, int(strlen(byteOrderMark)));
    else if (marked)
        bytes = marked->toUnicode(bytes).toUtf8();

    for (QByteArray line : bytes.split('\n')) {
        // The order matters: the marker stands before the "\r" and is at the end only once that is
        // gone.
        takeSuffix(line, "\r");
        const bool legacyMultiLine = takeSuffix(line, legacyMarker);
        const bool multiLine = legacyMultiLine || takeSuffix(line, utf8Marker);
        const QString text = platform::textFromLocal(line);
        // Bytes that don't survive the way to text and back were not UTF-8, such as a lone E9. One
        // such line marks the whole file. The legacy marker counts by itself, as it has been cut
        // off before the comparison.
        legacyCodePage |= legacyMultiLine || text.toUtf8() != line;
        parseLine(text, multiLine);
    }
}

void DescriptionFile::parseLine(const QString &line, bool multiLine)
{
    // Both alternatives capture the name as group 1. "a.jpg Sunset" gives "a.jpg" and "Sunset"; a
    // name with blanks needs the quotes. Lines of neither form are skipped.
    static const QRegularExpression form(QStringLiteral("^(?|\"([^\"]+)\".?|([^\" \t][^ \t]*)[ \t])"));
    const QRegularExpressionMatch match = form.match(line);
    if (!match.hasMatch())
        return;
    QString text = line.mid(match.capturedEnd());
    // Only in marked lines: elsewhere a backslash before an "n" is ordinary text, as in "C:\new".
    if (multiLine)
        text.replace("\\n", "\n");
    // put() doesn't set dirty, so reading alone never leads to writing. If a name occurs twice,
    // the later line wins.
    put(match.captured(1), text.trimmed());
}

QByteArray DescriptionFile::serialize() const
{
    QStringList lines;
    for (const QVector<Entry> &sameName : entries) {
        for (const Entry &entry : sameName) {
            QString text = entry.text;
            // "\r\n" goes first, or it would become two line breaks.
            text.replace("\r\n", "\n").replace('\r', '\n');
            if (text.contains('\n'))
                text.replace('\n', "\\n").append(QString::fromUtf8(utf8Marker));
            if (const QString name = nameField(entry.name); !name.isEmpty())
                lines.append(name + ' ' + text + "\r\n");
        }
    }
    // The hash has no fixed order; sorting gives the same entries the same file.
    lines.sort();
    const QString content = lines.join(QString());

    // Three outcomes: UTF-8 with a mark when the file had one or a setting asks for it, plain
    // UTF-8 when nothing legacy was read, else Windows-1252. If a character doesn't fit into that,
    // the file changes to UTF-8 with a mark.
    const bool withMark = utf8 || MyThumbSettings::instance()->forceUtf8ForDescription;
    if (!withMark && !legacyCodePage)
        return content.toUtf8();
    QTextCodec *legacy = QTextCodec::codecForName("Windows-1252");
    return !withMark && legacy->canEncode(content) ? legacy->fromUnicode(content) : byteOrderMark + content.toUtf8();
}

bool DescriptionFile::save()
{
    // changesLost is never reset, so after one lost folder this stays false.
    return write() && !changesLost;
}

bool DescriptionFile::write()
{
    if (!dirty)
        return true;
    // Writing would replace descriptions that we never saw.
    if (unreadable || folder.isEmpty())
        return false;

    const QString path = this->path();
    if (entries.isEmpty()) {
        // Without entries the file goes. It also counts as done when there was no file to remove.
        dirty = !QFile::remove(path) && QFile::exists(path);
        return !dirty;
    }
    platform::FileStamp stamp;
    const bool readOnly = platform::readFileStamp(path, &stamp) && stamp.attributes & platform::readOnlyFile;
    const QFile::Permissions permissions = QFile::permissions(path);
    // A read-only file would be refused.
    if (readOnly)
        QFile::setPermissions(path, permissions | QFile::WriteOwner);
    dirty = !platform::writeWholeFile(path, platform::WriteAs::ownFile(), serialize());
    // Done after a failed write too, so that a file made writable above gets its read-only
    // attribute back.
    if (stamp.attributes > 0)
        platform::setFileAttributes(path, stamp.attributes);
    return !dirty;
}

// Other programs write names in lower case, so a name in another case counts, unless it is a file of its own.
const DescriptionFile::Entry *DescriptionFile::find(const QString &name) const
{
    const auto sameName = entries.isEmpty() ? entries.cend() : entries.constFind(name.toLower());
    if (sameName == entries.cend())
        return nullptr;
    // The exact spelling wins over one that differs in case.
    for (const Entry &entry : *sameName) {
        if (entry.name == name)
            return &entry;
    }
    // For "IMG.JPG", an entry "img.jpg" counts if no such file exists or if both names lead to the
    // same file. If they are two files, it belongs to the other one.
    for (const Entry &entry : *sameName) {
        if (!QFile::exists(folder + entry.name) || platform::samePath(folder + entry.name, folder + name))
            return &entry;
    }
    return nullptr;
}

void DescriptionFile::put(const QString &name, const QString &text)
{
    QVector<Entry> &sameName = entries[name.toLower()];
    for (Entry &entry : sameName) {
        if (entry.name == name) {
            entry.text = text;
            return;
        }
    }
    sameName.append({ name, text });
}

void DescriptionFile::remove(const QString &name)
{
    const Entry *entry = find(name);
    if (!entry)
        return;
    const auto sameName = entries.find(name.toLower());
    // The pointer from find() lies within this vector, so the difference is its index. It is
    // invalid from here on.
    sameName->remove(int(entry - sameName->constData()));
    // An empty group must not stay: isEmpty() and write() take an empty hash to mean that there
    // are no descriptions.
    if (sameName->isEmpty())
        entries.erase(sameName);
    dirty = true;
}

// Answers the name.
QString DescriptionFile::enterFolderOf(const QString &path, bool preferUtf8)
{
    const int nameStart = path.lastIndexOf('/') + 1;
    // A file that has just been read keeps its own encoding. load() also answers false for the
    // folder that is loaded already, so there the preference takes effect too.
    if (nameStart > 0 && !load(path.left(nameStart)) && preferUtf8)
        utf8 = true;
    return path.mid(nameStart);
}

QString DescriptionFile::description(const QString &path)
{
    const Entry *entry = find(enterFolderOf(path, false));
    return entry ? entry->text : QString();
}

void DescriptionFile::setDescription(const QString &path, const QString &text, bool preferUtf8)
{
    const QString name = enterFolderOf(path, preferUtf8);
    if (name.isEmpty())
        return;
    // This also removes an entry in another case that find() accepts, so the new spelling replaces
    // it instead of standing beside it.
    remove(name);
    if (!text.isEmpty()) {
        put(name, text);
        dirty = true;
    }
}

bool DescriptionFile::removeEntry(const QString &path)
{
    remove(enterFolderOf(path, false));
    return true;
}

bool DescriptionFile::renameEntry(const QString &oldName, const QString &newName)
{
    if (folder.isEmpty())
        return false;
    if (const Entry *entry = find(oldName)) {
        // A copy, since remove() destroys the entry. The removal comes before setDescription(),
        // which may load another folder if the new name has a path; the old folder is then written
        // without the entry.
        const QString text = entry->text;
        remove(oldName);
        setDescription(newName, text);
    }
    return true;
}

void DescriptionFile::setCurrentFile(const QString &path)
{
    // Loading clears currentFile, so it is set afterwards. Once another folder is loaded,
    // currentDescription() is empty until the next call.
    currentFile = enterFolderOf(path, false);
}

QString DescriptionFile::currentDescription()
{
    return description(currentFile);
}
