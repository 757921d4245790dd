#include "tools/transfer/dlgimportthread.h"

#include "core/calendarfields.h"
#include "core/extensions.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/samecontent.h"
#include "image/zovfrontend.h"
#include "items/maintenance/progressdialogs.h"
#include "items/model/iteminfo.h"
#include "items/operations/anotherphoto.h"
#include "items/templates/templateengine.h"
#include "platform/filecopy.h"
#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QProgressBar>
#include <QSet>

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

DlgImportThread::DlgImportThread(const ImportRules &rules)
    : rules(rules)
    , extensionFilter(typedExtensions(rules.extensions))
{
}

DlgImportThread::~DlgImportThread()
{
    stopIt();
    wait();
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
}

void DlgImportThread::run()
{
    const QVector<ImportFolder> folders = collectFiles(rules.sourceFolder, rules.recursive);
    emit rangeChanged(0, fileCount);
    for (const ImportFolder &folder : folders)
        planFolder(folder);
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

    // Else a second import would take in what the first has sorted. Who sorts a folder in itself wants all of it.
    if (!platform::samePath(folder, rules.destinationFolder))
        walk.leaveOut(rules.destinationFolder);

    QVector<ImportFolder> found;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        ImportFolder current{ path, {} };
        for (const Entry &entry : entries) {
            if (stopped)
                return false;
            if (entry.facts.isFile)
                current.files.append(entry.name);
            hasSubfolders |= entry.facts.isDir;
        }
        fileCount += current.files.size();
        found.append(current);
        return true;
    });
    return found;
}

bool DlgImportThread::isWanted(const QString &name) const
{
    return extensionFilter.isEmpty() || extensionFilter.contains(PathParts('/' + name).extension.toLower());
}

void DlgImportThread::planFolder(const ImportFolder &folder)
{
    int &counter = counters[rules.counter == ImportRules::PerInputFolder ? folder.path : QString()];
    QHash<QString, int> counterOf;
    for (const QString &name : folder.files) {
        if (isWanted(name))
            counterOf.insert(name, counter++);
    }
    QVector<Shot> shots = shotsOf(folder.files);
    std::stable_sort(shots.begin(), shots.end(),
        [](const Shot &one, const Shot &other) { return one.baseName().toLower() < other.baseName().toLower(); });
    CompanionFinder finder;
    for (const Shot &shot : qAsConst(shots)) {
        if (stopped)
            return;
        const Shot wanted = wantedPartOf(shot, folder.path, finder);
        if (!wanted.names.isEmpty())
            planShot(wanted, folder.path, counterOf.value(wanted.names.first()));
    }
}

// The extensions choose photos, whose sidecars follow. Pictures of one base name may share one: each gets it.
Shot DlgImportThread::wantedPartOf(const Shot &shot, const QString &folder, CompanionFinder &finder) const
{
    Shot wanted;
    std::copy_if(shot.names.begin(), shot.names.end(), std::back_inserter(wanted.names),
        [this](const QString &name) { return isWanted(name); });
    for (const QString &photo : QStringList(wanted.names)) {
        if (!isPictureOrFilm(photo))
            continue;
        for (const QString &name : shot.names + finder.companions(folder, photo)) {
            const bool isOurs = shot.names.contains(name) || name.startsWith(shot.baseName() + '.');
            if (isOurs && isSidecar(name) && !wanted.names.contains(name))
                wanted.names.append(name);
        }
    }
    return wanted;
}

void DlgImportThread::planShot(const Shot &shot, const QString &folder, int counter)
{
    const Place place = placeOf(shot, folder, counter);
    ++shotCount;
    if (place.folder.isEmpty())
        return;
    showProgress(shot.names.first() + "=>" + shot.nameOf(shot.names.first(), place.baseName));
    for (const QString &name : shot.names) {
        const QString target = place.folder + shot.nameOf(name, place.baseName);
        if (platform::samePath(folder + name, target) || targets.contains(target))
            continue;
        targets.insert(target);
        transferList.append({ folder + name, target, shotCount });
    }
}

// Without `exifOnly`, that of the file where the picture has none.
static QDateTime dateOfFile(const QString &path, bool exifOnly, ZovFileInfo &info)
{
    if (!ZOV::loadInfo(path, info, true))
        return isVideoExtension(PathParts(path).extension) ? QFileInfo(path).lastModified() : QDateTime();
    tm taken, digitized, modified;
    const int found = zovExifGetDates(info.info.metadata, &taken, &digitized, &modified);
    QDateTime date = found & ZOV_EXIF_DATE_TAKEN ? dateTimeOf(taken) : QDateTime();
    if (!date.isValid() && found & ZOV_EXIF_DATE_DIGITIZED)
        date = dateTimeOf(digitized);
    if (!date.isValid() && found & ZOV_EXIF_DATE_MODIFIED)
        date = dateTimeOf(modified);
    return date.isValid() || exifOnly ? date : QFileInfo(path).lastModified();
}

DlgImportThread::Place DlgImportThread::placeOf(const Shot &shot, const QString &folder, int counter)
{
    const QString name = shot.names.first(), path = folder + name, suffix = PathParts(path).extension;
    const QString destination = platform::withLastSlash(rules.destinationFolder);
    const auto placeIn = [&](const QString &targetFolder, const Names &names) {
        return Place{ targetFolder, freeName(shot, folder, targetFolder, names) };
    };
    const Names ownName = [base = shot.baseName()](int) { return base; };
    ZovFileInfo info;
    const bool isMedia = isVideoExtension(suffix) || FileTypeManager::instance()->is(path, FileTypeManager::Audio);
    // The raw file of a new camera can't be read, but the JPEG beside it.
    QDateTime date;
    for (int i = 0; i < shot.names.size() && !date.isValid(); ++i)
        date = dateOfFile(folder + shot.names[i], rules.copyOther && !isMedia, info);

    if (!date.isValid()) {
        if (rules.copyOther)
            return placeIn(destination + "Other Files/", ownName);
        for (const QString &member : shot.names)
            undated.append(folder + member);
        return {};
    }
    if (rules.from.isValid() && (date.date() < rules.from || date.date() > rules.to))
        return {};

    const QString &pattern = isMedia ? rules.videoFolder : rules.photoFolder;
    const QString targetFolder = pattern.isEmpty() ? destination : destination + expandDatePattern(pattern, date) + '/';
    if (rules.counter == ImportRules::PerOutputFolder)
        counter = counters[targetFolder]++;
    if (isMedia && !rules.renameMedia)
        return placeIn(targetFolder, ownName);

    TemplateData data;
    data.flags = TemplateData::ForFileName;
    data.setItemSource(new ItemFileInfo(path));
    data.path = path;
    data.loadedImage = &info.info;
    return placeIn(targetFolder, [&](int number) {
        data.counter = counter + number + 1;
        QString text;
        expandTemplate(text, rules.nameTemplate, folder, name, data);
        text = withoutForbiddenCharacters(text);
        return text.isEmpty() || text.startsWith('.') ? shot.baseName() : text; // it would be hidden
    });
}

// The next number that no other photo has: in the template's own counter, else behind the name.
QString DlgImportThread::freeName(
    const Shot &shot, const QString &folder, const QString &targetFolder, const Names &names)
{
    const bool counts = names(0) != names(1);
    const auto nameWith
        = [&](int number) { return counts || !number ? names(number) : names(0) + '-' + QString::number(number); };
    // Where thousands of photos are called "Holiday_##", each goes on where the last one has found its number.
    int &next = takenNumbers[targetFolder + (counts ? names(-1000000) : names(0))];
    int number = counts ? next : 0;
    for (; !stopped && !mayTake(shot, folder, { targetFolder, nameWith(number) }); next = number)
        number = qMax(number + 1, next);
    const QString name = nameWith(number);
    plannedNames.insert((targetFolder + name).toLower(), (folder + shot.baseName()).toLower());
    return name;
}

static QByteArray endOf(const QString &path, qint64 length)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.seek(file.size() - length) ? file.read(length) : QByteArray();
}

// Black frames are all alike.
static bool haveSamePicture(const QString &path, const QString &other)
{
    const QSize size(320, 240);
    const auto pictureOf = [&](const QString &file) {
        return ZOV::thumbnailImage(file, size.width(), size.height(), ThumbLoadParams(), nullptr)
            .convertToFormat(QImage::Format_RGB32);
    };
    const QImage picture = pictureOf(path);
    QSet<QRgb> colors;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width() && colors.size() < 64; ++x)
            colors.insert(picture.pixel(x, y));
    }
    return colors.size() == 64 && picture == pictureOf(other);
}

static bool isJpeg(const QString &path)
{
    return hasExtensionOf(path, knownFormatIndex(KnownFormat::Jpeg));
}

// What isn't known to have been imported before gets a name of its own. An earlier import may have written keywords
// into the copy, and the user may have put its date right. Neither changes how a JPEG file ends.
static bool isPhotoItself(const QString &path, const QString &present)
{
    if (!isJpeg(path)) {
        const CameraMoment moment = CameraMoment::of(path), before = CameraMoment::of(present);
        if (!moment.taken.isValid() || !before.taken.isValid())
            return sameContent(path, present, false);
        return !moment.isKnownToDiffer(before) && (moment.taken == before.taken || haveSamePicture(path, present));
    }
    const qint64 length = qMin<qint64>(64 << 10, qMin(QFileInfo(path).size(), QFileInfo(present).size()) / 4);
    return length > 0 && endOf(path, length) == endOf(present, length);
}

// Where the JPEG beside it was edited since. The dates alone don't tell the photos of a burst apart.
static bool isRawFileItself(const QString &path, const QString &present)
{
    const CameraMoment moment = CameraMoment::of(path), before = CameraMoment::of(present);
    return moment.taken == before.taken && !moment.isKnownToDiffer(before)
        && (sameContent(path, present, false) || haveSamePicture(path, present));
}

// None may take another's place, nor its sidecar, which may come only later. What has been imported before meets
// itself, and the user is asked.
bool DlgImportThread::mayTake(const Shot &shot, const QString &folder, const Place &place)
{
    const QString planned = plannedNames.value((place.folder + place.baseName).toLower());
    const auto targetOf = [&](const QString &name) { return place.folder + shot.nameOf(name, place.baseName); };
    if ((!planned.isEmpty() && planned != (folder + shot.baseName()).toLower())
        || targets.contains(targetOf(shot.names.first())))
        return false;
    if (!takenNames.contains(place.folder))
        takenNames.insert(place.folder, takenBaseNames(place.folder));
    if (!takenNames[place.folder].contains(place.baseName.toLower()))
        return true;
    const auto meets = [&](const QString &name) { return isNameTaken(targetOf(name)); };
    // The JPEG beside a raw file tells best whether it is the same shot.
    auto met = std::find_if(
        shot.names.begin(), shot.names.end(), [&](const QString &name) { return isJpeg(name) && meets(name); });
    if (met == shot.names.end())
        met = std::find_if(shot.names.begin(), shot.names.end(), meets);
    const auto isSameRaw = [&](const QString &name) {
        return isCameraRawFile(name) && meets(name) && isRawFileItself(folder + name, targetOf(name));
    };
    return met != shot.names.end()
        && (platform::samePath(folder + *met, targetOf(*met)) || isPhotoItself(folder + *met, targetOf(*met))
            || (isJpeg(*met) && std::any_of(shot.names.begin(), shot.names.end(), isSameRaw)));
}

// Names go by faster than a window can show them.
void DlgImportThread::showProgress(const QString &text)
{
    if (lastProgress.isValid() && !lastProgress.hasExpired(40))
        return;
    lastProgress.start();
    emit valueChanged(shotCount);
    emit labelChanged(text);
}

#include "moc_dlgimportthread.cpp"
