#include "tools/transfer/dlgimportthread.h"

#include "core/calendarfields.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/zovfrontend.h"
#include "items/maintenance/progressdialogs.h"
#include "items/model/iteminfo.h"
#include "items/templates/templateengine.h"
#include "platform/filecopy.h"
#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QProgressBar>

QString expandDatePattern(const QString &text, const QDateTime &date)
{
    const int start = text.indexOf('['), end = text.indexOf(']', start + 1);
    if (start < 0 || end < 0)
        return text;
    QString format = text.mid(start + 1, end - start - 1);
    format.replace('y', "yy").replace('Y', "yyyy").replace('B', "MMM").replace('m', "MM").replace('d', "dd");
    return text.left(start) + date.toString(format).remove('.') + text.mid(end + 1);
}

static bool isVideoExtension(const QString &suffix)
{
    return FileTypeManager::instance()->is('.' + suffix, FileTypeManager::Video);
}

// Durable, since what is moved into it is deleted elsewhere.
static void createFolders(const QString &folder)
{
    const QString path = platform::withoutLastSlash(folder);
    if (path.isEmpty() || QFileInfo::exists(path))
        return;
    createFolders(folderOfPath(path));
    platform::createFolder(path, true);
}

DlgImportThread::DlgImportThread(const ImportRules &rules)
    : rules(rules)
{
    for (const QString &part : rules.extensions.split(';', Qt::SkipEmptyParts))
        extensionFilter.append(part.trimmed().toLower());
}

DlgImportThread::~DlgImportThread()
{
    stopIt();
}

void DlgImportThread::startJob(QWidget *p)
{
    MyProgressDialogEx window(tr("Import and sort files..."), tr("Abort"), p);
    connect(&window, &QProgressDialog::canceled, this, &DlgImportThread::stopIt);
    connect(this, &DlgImportThread::labelChanged, &window, &QProgressDialog::setLabelText);
    connect(this, &DlgImportThread::rangeChanged, window.bar(), &QProgressBar::setRange);
    connect(this, &DlgImportThread::valueChanged, window.bar(), &QProgressBar::setValue);
    window.run(this);
}

void DlgImportThread::stopIt()
{
    stopped = true;
    wait();
}

void DlgImportThread::run()
{
    const QVector<ImportFolder> folders = collectFiles(rules.sourceFolder, rules.recursive);
    emit rangeChanged(0, fileCount);
    for (const ImportFolder &folder : folders) {
        for (ImportGroup &group : groupFiles(folder)) {
            if (stopped)
                return;
            findCompanions(group);
            planGroup(folder.path, group);
        }
    }
}

QVector<DlgImportThread::ImportFolder> DlgImportThread::collectFiles(const QString &folder, bool recursive)
{
    using Entry = platform::FolderEntry;
    FolderWalk walk;
    walk.recursive = recursive;
    if (rules.sort == ImportRules::ByName)
        walk.order = [](const Entry &one, const Entry &other) { return one.name < other.name; };
    else if (rules.sort == ImportRules::ByDate)
        walk.order = [](const Entry &one, const Entry &other) { return one.facts.modified > other.facts.modified; };

    QVector<ImportFolder> found;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        ImportFolder current{ path, {} };
        for (const Entry &entry : entries) {
            if (stopped)
                return false;
            const QString extension = PathParts(path + entry.name).extension.toLower();
            if (entry.facts.isFile && (extensionFilter.isEmpty() || extensionFilter.contains(extension)))
                current.files.append(entry.name);
        }
        fileCount += current.files.size();
        if (!current.files.isEmpty())
            found.append(current);
        return true;
    });
    return found;
}

// By the names, ignoring case. Where "A.jpg" and "a.jpg" are two photos, each keeps what is spelled like it.
QVector<DlgImportThread::ImportGroup> DlgImportThread::groupFiles(const ImportFolder &folder)
{
    QMap<QString, QVector<ImportGroup>> groups;
    for (const QString &name : folder.files) {
        const bool perFolder = rules.counter == ImportRules::PerInputFolder;
        const ImportEntry entry{ name, counters[perFolder ? folder.path : QString()]++ };
        const auto accepts = [&](const ImportGroup &group) {
            return std::none_of(group.begin(), group.end(), [&](const ImportEntry &member) {
                return member.ending().compare(entry.ending(), Qt::CaseInsensitive) == 0;
            });
        };
        const auto fits
            = [&](const ImportGroup &group) { return group.first().baseName() == entry.baseName() && accepts(group); };
        QVector<ImportGroup> &sameName = groups[entry.baseName().toLower()];
        auto home = std::find_if(sameName.begin(), sameName.end(), fits);
        if (home == sameName.end())
            home = std::find_if(sameName.begin(), sameName.end(), accepts);
        if (home == sameName.end())
            sameName.append(ImportGroup{ entry });
        else
            home->append(entry);
    }
    QVector<ImportGroup> inOrder;
    for (const QVector<ImportGroup> &sameName : qAsConst(groups))
        inOrder += sameName;
    return inOrder;
}

void DlgImportThread::findCompanions(ImportGroup &group)
{
    for (ImportEntry &leader : group) {
        if (group.size() < 2 || !isPictureOrFilm(leader.name))
            continue;
        QStringList suffixes = CompanionFiles::instance()->companionSuffixes(leader.ending().mid(1));
        for (QString &suffix : suffixes)
            suffix = suffix.toLower();
        bool leads = false;
        for (ImportEntry &entry : group) {
            if (&entry == &leader || entry.role == ImportEntry::Companion
                || !suffixes.contains(entry.ending().mid(1).toLower()))
                continue;
            entry.role = ImportEntry::Companion;
            leads = true;
        }
        if (leads && leader.role != ImportEntry::Companion)
            leader.role = ImportEntry::Main;
    }
}

int DlgImportThread::mainEntryOf(const ImportGroup &group)
{
    const auto isPhoto = [](const ImportEntry &entry) {
        return QStringList{ ".jpg", ".jpeg", ".heic" }.contains(entry.ending(), Qt::CaseInsensitive);
    };
    // The date of a sound or a text that lies beside a photo says nothing about it.
    const std::function<bool(const ImportEntry &)> choices[]
        = { [](const ImportEntry &entry) { return entry.role == ImportEntry::Main; }, isPhoto,
              [](const ImportEntry &entry) { return isPictureOrFilm(entry.name); } };
    for (const auto &choice : choices) {
        const auto found = std::find_if(group.begin(), group.end(), choice);
        if (found != group.end())
            return int(found - group.begin());
    }
    return 0;
}

void DlgImportThread::planGroup(const QString &folder, ImportGroup &group)
{
    std::rotate(group.begin(), group.begin() + mainEntryOf(group), group.begin() + mainEntryOf(group) + 1);
    const ImportEntry &main = group.first();
    Place place = targetPath(folder, group);
    ++groupCount;
    if (place.folder.isEmpty())
        return;
    createFolders(place.folder);
    if (!platform::samePath(folder + main.name, place.folder + place.baseName + main.ending()))
        avoidOtherTargets(place);
    showProgress(main.name + "=>" + place.baseName + main.ending());
    for (const ImportEntry &entry : qAsConst(group)) {
        const QString target = place.folder + place.baseName + entry.ending();
        if (!platform::samePath(folder + entry.name, target))
            transferList.append({ folder + entry.name, target, groupCount });
    }
}

static QDateTime dateOfFile(const QString &path, ZovFileInfo &info)
{
    if (!ZOV::loadInfo(path, info, true))
        return isVideoExtension(PathParts(path).extension) ? QFileInfo(path).lastModified() : QDateTime();
    tm taken, modified;
    const int found = zovExifGetDates(info.info.metadata, &taken, nullptr, &modified);
    QDateTime date = found & ZOV_EXIF_DATE_MODIFIED ? dateTimeOf(modified) : QDateTime();
    if (!date.isValid() && found & ZOV_EXIF_DATE_TAKEN)
        date = dateTimeOf(taken);
    return date.isValid() ? date : QFileInfo(path).lastModified();
}

DlgImportThread::Place DlgImportThread::targetPath(const QString &folder, const ImportGroup &group)
{
    const ImportEntry &entry = group.first();
    const QString path = folder + entry.name, suffix = entry.ending().mid(1);
    const QString destination = platform::withLastSlash(rules.destinationFolder);
    ZovFileInfo info;
    // The raw file of a new camera can't be read, but the JPEG beside it.
    QDateTime date;
    for (int i = 0; i < group.size() && !date.isValid(); ++i)
        date = dateOfFile(folder + group[i].name, info);
    const bool isMedia = isVideoExtension(suffix) || FileTypeManager::instance()->is(path, FileTypeManager::Audio);

    if (!date.isValid()) {
        if (rules.copyOther)
            return { destination + "Other Files/", entry.baseName() };
        for (const ImportEntry &member : group)
            undated.append(folder + member.name);
        return {};
    }
    if (rules.from.isValid() && (date.date() < rules.from || date.date() > rules.to))
        return {};

    const QString &pattern = isMedia ? rules.videoFolder : rules.photoFolder;
    Place place{ pattern.isEmpty() ? destination : destination + expandDatePattern(pattern, date) + '/',
        entry.baseName() };
    int counter = entry.counter;
    if (rules.counter == ImportRules::PerOutputFolder)
        counter = counters[place.folder]++;
    if (isMedia && !rules.renameMedia)
        return place;

    TemplateData data;
    data.flags = TemplateData::ForFileName;
    data.setItemSource(new ItemFileInfo(path));
    data.path = path;
    data.loadedImage = &info.info;
    data.counter = counter + 1;
    QString name;
    expandTemplate(name, rules.nameTemplate, folder, entry.name, data);
    name = withoutForbiddenCharacters(name);
    if (!name.isEmpty() && !name.startsWith('.')) // it would be hidden
        place.baseName = name;
    return place;
}

// Photos of one burst share their date. None may take another's place, nor its sidecar, which may come only later.
void DlgImportThread::avoidOtherTargets(Place &place)
{
    const QString wanted = place.baseName;
    for (int number = 1; targetBases.contains(place.folder + place.baseName); ++number)
        place.baseName = wanted + '-' + QString::number(number);
    targetBases.insert(place.folder + place.baseName);
}

// Names go by faster than a window can show them.
void DlgImportThread::showProgress(const QString &text)
{
    if (lastProgress.isValid() && !lastProgress.hasExpired(40))
        return;
    lastProgress.start();
    emit valueChanged(groupCount);
    emit labelChanged(text);
}

#include "moc_dlgimportthread.cpp"
