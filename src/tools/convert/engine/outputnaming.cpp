#include "tools/convert/engine/outputnaming.h"

#include "core/filenames.h"
#include "core/formatlists.h"
#include "core/myfileattribute.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "items/operations/exporttarget.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefieldtable.h"
#include "platform/filecopy.h"
#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QDir>

#include <optional>

// The owner of a place that no result may take.
constexpr int nobodysPlace = -1;
constexpr int pictureTypes[] = { ZOV_RGB, ZOV_GREY, ZOV_COLORS, ZOV_BINARY };

struct OutputNaming::Target {
    QString folder, name, extension;
    std::optional<uint> rest = {}; // restOfInput(), where the ending hung on it
    QString uncased = {};          // its path before changeCase()

    // "a.tif" of an "a.tiff" that has more than this result
    bool isBesideInput() const { return rest.value_or(0) & ~uint(Loss::Document); }

    QString path() const { return folder + name + '.' + extension; }
};

static QString upperFolder(const QString &folder)
{
    return folder.left(folder.lastIndexOf('/', -2) + 1);
}

static QString nameWithoutEnding(const QString &path)
{
    const PathParts parts(path);
    return (parts.folder + parts.baseName).toLower();
}

OutputNaming::OutputNaming(const ConvertSettings &settings, const Question &ask)
    : settings(settings)
    , ask(ask)
    , inputs(settings.inputs.begin(), settings.inputs.end())
    , overwrite(settings.overwrite)
    , root(inputRoot())
{
    for (int i = 0; i < settings.inputs.size(); ++i) {
        claim(settings.inputs[i], i);
        ++inputNames[nameWithoutEnding(settings.inputs[i])];
    }
}

// Also gives the extension that the format has for it, if that isn't always the same.
static bool takesSize(int format, int width, int height, const char **extension)
{
    ZOV_BITMAP picture = {};
    picture.width = width;
    picture.height = height;
    return std::any_of(std::begin(pictureTypes), std::end(pictureTypes), [&](int type) {
        picture.type = uint16_t(type);
        return zovFormatSupportsBitmap(format, &picture, extension) != 0;
    });
}

// The screens of old computers have few sizes, and each has an extension of its own.
static QString extensionFor(int format, const ZovFileInfo &outcome)
{
    const char *extension = nullptr;
    const bool hasOwn = outcome.isValid() && !takesSize(format, 1, 1, &extension)
        && takesSize(format, outcome.info.width, outcome.info.height, &extension) && extension;
    return QString::fromLatin1(hasOwn ? extension : zovGetFormatDefaultExtension(format));
}

static bool hasOneExtension(int format)
{
    const char *unused;
    return takesSize(format, 1, 1, &unused);
}

bool OutputNaming::needsImageInfo() const
{
    return settings.format < 0 || settings.keepExtension || templateNeedsImageInfo(settings.filename)
        || !hasOneExtension(settings.format);
}

// What all inputs' folders have in common, when it is to be left out below the output folder.
QString OutputNaming::inputRoot() const
{
    if (!settings.keepFolder || settings.inputs.isEmpty())
        return QString();
    QString common = folderOfPath(settings.inputs.first());
    if (settings.inputs.size() == 1)
        return settings.keepParentFolder && !platform::isRootPath(upperFolder(common)) ? upperFolder(common)
                                                                                       : QString();
    for (const QString &input : settings.inputs) {
        while (!input.startsWith(common))
            common = upperFolder(common);
    }
    if (platform::isRootPath(common))
        return QString();
    const QString upper = upperFolder(common);
    return settings.keepParentFolder && !platform::isRootPath(upper) ? upper : common;
}

QString OutputNaming::outputFolder(const QString &inputFolder) const
{
    const QString wanted = platform::withLastSlash(settings.folder);
    const bool absolute = QDir::isAbsolutePath(settings.folder);
    if (settings.folder.isEmpty())
        return inputFolder;
    if (!root.isEmpty() && inputFolder.startsWith(root))
        return (absolute ? wanted : root + wanted) + inputFolder.mid(root.size());
    if (absolute)
        return wanted;
    return (settings.folder.contains('/') ? folderOfPath(settings.inputs.first()) : inputFolder) + wanted;
}

// A durable one outlasts a power cut, which originals that are deleted rely on.
static void makeFolder(const QString &folder, bool durable)
{
    if (folder.isEmpty() || QFileInfo(folder).isDir())
        return;
    makeFolder(upperFolder(folder), durable);
    platform::createFolder(platform::withoutLastSlash(folder), durable);
}

OutputNaming::Name OutputNaming::outputFileName(const Source &source)
{
    const QMutexLocker lock(&mutex);
    const QString input = settings.inputs[source.inputIndex], inputName = fileNameOfPath(input);
    Name name;
    name.counter = settings.startIndex + namesBuilt++;

    Target target;
    target.folder = outputFolder(folderOfPath(input));
    target.extension = extensionFor(source.format, source.outcome);
    if (settings.filename.isEmpty())
        target.name = PathParts(input).baseName;
    else
        fillFromTemplate(source, input, target);
    // A caption may be empty, and a file without a name would be hidden.
    if (target.name.isEmpty())
        target.name = PathParts(input).baseName;
    makeFolder(target.folder, settings.delOrg);
    keepEndingOfInput(source, input, target);
    target.uncased = target.path();
    changeCase(settings.nameCase, target.name, target.extension);
    tellFromNeighbour(source, input, target);
    decide(source, input, target, name);
    return name;
}

bool OutputNaming::isNameOfInput(const QString &input, const QString &path)
{
    return platform::foldedName(fileNameOfPath(path)) == platform::foldedName(fileNameOfPath(input))
        && realFolder(folderOfPath(path)) == realFolder(folderOfPath(input));
}

static QString annotationOf(const QString &path)
{
    return DescriptionFile(folderOfPath(path)).description(path);
}

constexpr QChar numberMark(0xFFFC); // for a "$" of the template

void OutputNaming::fillFromTemplate(const Source &source, const QString &input, Target &target)
{
    const QString &pattern = settings.filename;
    TemplateData data(input);
    data.counter = settings.startIndex + namesBuilt - 1;
    data.keepSlash = 0;
    data.flags |= TemplateData::ForFileName;
    if (source.info.isValid()) {
        data.loadedImage = &source.info.info;
        data.metadata = source.info.info.metadata;
        data.rawComment = source.info.info.comment;
        data.destination = &source.outcome.info;
    }
    if (templateNeedsImageInfo(pattern)) {
        data.readCatalogInfo();
        if (pattern.contains(QLatin1String(templateFieldName(FieldAnnotation)), Qt::CaseInsensitive)) {
            data.annotation = annotationOf(input);
            data.flags |= TemplateData::HasAnnotation;
        }
    }
    // A "$" of the file's own name or caption stands for no number.
    QString text, marked = pattern;
    marked.replace('$', numberMark);
    expandTemplate(text, marked, folderOfPath(input), fileNameOfPath(input), data);
    text.replace(':', '-').replace('\\', '-');
    text = numberedByFolder(text, target.folder).replace(numberMark, '$');

    const QString inputExtension = PathParts(input).extension;
    if (settings.keepExtension && !inputExtension.isEmpty() && source.info.formatIndex() == source.format)
        target.extension = inputExtension;

    if (!pattern.contains('/'))
        text.replace('/', '-');
    // Only the user may lead the way out of a folder, not what a photo says about itself.
    QStringList parts = text.split('/');
    for (QString &part : parts) {
        if (part == QLatin1String("..") && !pattern.split('/').contains(part))
            part = QStringLiteral("__");
    }
    target.name = parts.takeLast();
    if (!parts.isEmpty())
        target.folder += parts.join('/') + '/';
}

// The first run of marks becomes the folder's next number.
QString OutputNaming::numberedByFolder(QString name, const QString &folder)
{
    const int start = name.indexOf(numberMark);
    if (start < 0)
        return name;
    int length = 1;
    while (start + length < name.size() && name[start + length] == numberMark)
        ++length;
    return name.replace(start, length, QString::number(++folderSequence[folder]).rightJustified(length, '0'));
}

// What the input has besides the picture of this result, of Loss::Flag.
static uint restOfInput(const OutputNaming::Source &source, const QString &input)
{
    const auto restOf = [](const ZovFileInfo &file) {
        return Loss::guardedIn(file) | (file.info.holds & ZOV_HOLDS_DOCUMENT ? uint(Loss::Document) : 0);
    };
    uint rest = restOf(source.info);
    // A glance at the file, which is enough for names, doesn't tell all that is in it.
    if (ZovFileInfo read; (rest & Loss::Unknown) && ZOV::readInfo(input, read) == ZOV_OK)
        rest = restOf(read);
    return source.holdsAllPages ? rest & ~uint(Loss::Pages) : rest;
}

// For the user, the JPEG file of "IMG_1.JPG" or "IMG_1.jpeg" is that photo, and no "IMG_1.jpg" beside it. But the
// picture of a drawing "a.ai" is no drawing, though both are PDF files.
void OutputNaming::keepEndingOfInput(const Source &source, const QString &input, Target &target)
{
    const QString own = PathParts(input).extension;
    const bool isUsual = !own.compare(target.extension, Qt::CaseInsensitive);
    if ((!isUsual && !(hasOneExtension(source.format) && hasExtensionOf(input, source.format)))
        || !isNameOfInput(input, target.folder + target.name + '.' + own))
        return;
    if (!isUsual || replaces())
        target.rest = restOfInput(source, input);
    if (isUsual || !*target.rest)
        target.extension = own;
}

// Nobody means a camera's "IMG_1.JPG" by the "IMG_1.jpg" of his raw photos, nor one that he converts with them, nor
// another "a.tif" by the "a.tiff" that he converts. Those get a name that every run finds again. So do both of a shot
// whose results go to one place.
void OutputNaming::tellFromNeighbour(const Source &source, const QString &input, Target &target)
{
    const QString existing = fileAt(target.path()), own = PathParts(input).extension;
    // With the input's own ending it is no other photo, but a copy, or what a run with other settings has left there.
    // Nor is what was named when the user wanted other capitals. Cameras write "JPG", but who has said "Yes to all"
    // isn't asked about the "sunset.jpg" beside his "Sunset.png".
    const bool hasFormerCapitals = existing == target.uncased
        || (overwrite != ConvertSettings::Replace
            && PathParts(existing).extension == PathParts(target.uncased).extension);
    if ((settings.overwrite == ConvertSettings::Ask || settings.overwrite == ConvertSettings::Skip)
        && !existing.isEmpty() && !inputs.contains(existing)
        && (hasFormerCapitals || !own.compare(PathParts(existing).extension, Qt::CaseInsensitive))) {
        target.name = PathParts(existing).baseName;
        target.extension = PathParts(existing).extension;
    }
    // "Skip" passes over what an earlier run has made, also when that is chosen, too.
    const bool isOfSameShot = replaces() && inputs.contains(existing)
        && !target.name.compare(PathParts(input).baseName, Qt::CaseInsensitive);
    const bool isOther = !existing.isEmpty() && (existing != target.path() || isOfSameShot)
        && !platform::samePath(existing, input) && !isNameOfInput(input, target.path());
    Target distinct = target;
    distinct.name += '_' + own.toLower();
    changeCase(settings.nameCase, distinct.name, distinct.extension);
    // An "a_nef.jpg" among the inputs would have the same result, which tells nothing of "a.nef".
    const auto isTaken = [&] {
        return replaces() ? isClaimed(target.path(), source.inputIndex)
                          : namesakes.contains(placeOf(target.path())) && !fileAt(distinct.path()).isEmpty()
                && !inputNames.contains((folderOfPath(input) + distinct.name).toLower());
    };
    const bool isSecond
        = inputNames.value(nameWithoutEnding(input)) > 1 && !isNameOfInput(input, target.path()) && isTaken();
    if (isSecond && !replaces())
        nextOfItsName(target); // else the next one would get its number, where an earlier run may have put it
    if (isOther || isSecond || target.isBesideInput())
        target = distinct;
}

void OutputNaming::decide(const Source &source, const QString &input, const Target &target, Name &name)
{
    const bool hasItsName = isNameOfInput(input, target.path());
    const bool onInput = hasItsName || isNameOfSource(target.path(), input);
    const QString wanted = overwrite == ConvertSettings::Skip && !onInput ? nextOfItsName(target) : target.path();
    const QString existing = hasItsName ? target.folder + fileNameOfPath(input) : fileAt(wanted);
    name.path = existing.isEmpty() ? wanted : existing;
    name.stem = target.name;
    if (hasItsName && name.path != wanted)
        name.newCase = fileNameOfPath(wanted);
    const auto replaced = onInput ? platform::WriteAs::thisFile(name.path) : platform::WriteAs::thisName(name.path);
    // On a slow share, each look at the file counts.
    const bool hasMore = onInput && ((target.rest ? *target.rest : restOfInput(source, input)) & Loss::Guarded);
    const bool claimed = isClaimed(name.path, source.inputIndex) || hasMore;
    name.sparesInput = replaces() && (hasMore || target.isBesideInput());
    const bool freed = onInput && settings.delOrg && !claimed && overwrite != ConvertSettings::Skip;
    if (freed)
        name.as = replaced;

    if (claimed || (!existing.isEmpty() && !freed)) {
        const bool isMeant = onInput || name.path == wanted;
        int answer = overwrite == ConvertSettings::Replace ? (isMeant ? Yes : AnotherName)
            : overwrite == ConvertSettings::Rename         ? AnotherName
                                                           : No;
        if (claimed && overwrite != ConvertSettings::Skip)
            answer = AnotherName;
        else if (overwrite == ConvertSettings::Ask)
            answer = ask(name.path);
        follow(answer, replaced, target, name);
    }
    reserve(input, target, name);
}

// The path of what has this name, perhaps in another case; empty: nothing.
QString OutputNaming::fileAt(const QString &path)
{
    const QString folder = folderOfPath(path);
    auto listed = listings.find(folder);
    if (listed == listings.end())
        listed = listings.insert(folder, Spellings(folder));
    const QString name = listed->find(fileNameOfPath(path)), spelled = name.isEmpty() ? path : folder + name;
    return isNameTaken(spelled) ? spelled : QString();
}

void OutputNaming::follow(int answer, const platform::WriteAs &existing, const Target &target, Name &name)
{
    name.kind = Name::New;
    if (answer == Cancel) {
        name.kind = Name::Cancelled;
    } else if (answer == No) {
        name.kind = Name::Skipped;
    } else if (answer == AnotherName) {
        name.path = uniqueFileName(target.folder, target.name, target.extension);
        name.as = platform::WriteAs::newFile();
    } else {
        name.kind = Name::Overwrites;
        name.as = existing;
        if (answer == YesToAll)
            overwrite = ConvertSettings::Replace;
    }
}

void OutputNaming::settleTakenName(const QString &input, Name &name)
{
    const QMutexLocker lock(&mutex);
    const auto existing = isNameOfSource(name.path, input) ? platform::WriteAs::thisFile(name.path)
                                                           : platform::WriteAs::thisName(name.path);
    // "Replace" covers what was there when the run came to this file.
    const int answer = overwrite == ConvertSettings::Skip ? int(No)
        : overwrite == ConvertSettings::Ask               ? ask(name.path)
                                                          : int(AnotherName);
    const Target target = { folderOfPath(name.path), name.stem, PathParts(name.path).extension };
    follow(answer, existing, target, name);
    reserve(input, target, name);
}

void OutputNaming::reserve(const QString &input, const Target &target, Name &name)
{
    if (name.kind == Name::Cancelled || name.kind == Name::Skipped)
        return;
    if (isNameOfSource(name.path, input) && MyFileAttribute(input).isReadOnly()) {
        name.kind = Name::ReadOnly;
        return;
    }
    claim(name.path, nobodysPlace);
    if (settings.checkFilesize)
        reserveCopy(input, target, name);
}

// Reserved for all, needed by few: so the names don't depend on which result is ready first.
void OutputNaming::reserveCopy(const QString &input, const Target &target, Name &name)
{
    PathParts parts(name.path);
    parts.extension = PathParts(input).extension;
    name.copyPath = parts.folder + parts.fileName();
    name.copyAs = name.as;
    if (platform::samePath(name.copyPath, name.path) || isNameOfSource(name.copyPath, input))
        return;
    name.copyAs = platform::WriteAs::newFile();
    const QString existing = fileAt(name.copyPath);
    const bool mayReplace = overwrite == ConvertSettings::Replace && existing == name.copyPath;
    if (isClaimed(name.copyPath, nobodysPlace) || (!existing.isEmpty() && !mayReplace))
        name.copyPath = uniqueFileName(target.folder, parts.baseName, parts.extension);
    else if (mayReplace)
        name.copyAs = platform::WriteAs::thisName(name.copyPath);
    claim(name.copyPath, nobodysPlace);
}

// "Skip" is meant for what an earlier run has made, not for the next page of a file. So each has the same number in
// every run.
QString OutputNaming::nextOfItsName(const Target &target)
{
    QString path = target.path();
    int &suffix = lastSuffix[path];
    while (namesakes.contains(placeOf(path)))
        path = target.folder + target.name + '_' + QString::number(++suffix) + '.' + target.extension;
    namesakes.insert(placeOf(path));
    return path;
}

QString OutputNaming::uniqueFileName(const QString &folder, const QString &baseName, const QString &extension)
{
    int &suffix = lastSuffix[folder + baseName + '.' + extension];
    PathParts parts;
    parts.extension = extension;
    do {
        parts.baseName = baseName + '_' + QString::number(++suffix);
    } while (!fileAt(folder + parts.fileName()).isEmpty() || isClaimed(folder + parts.fileName(), nobodysPlace));
    return folder + parts.fileName();
}

// The same text for all ways to one file, linked folders included. Case is folded since memory
// cards and many shares know no difference between "A.jpg" and "a.jpg". A link that is no input is a place of its own,
// which a result takes.
QString OutputNaming::placeOf(const QString &path)
{
    if (const QFileInfo file(path); inputs.contains(path) && file.isSymLink() && file.exists())
        return platform::foldedName(file.canonicalFilePath());
    return platform::foldedName(realFolder(folderOfPath(path)) + fileNameOfPath(path));
}

QString OutputNaming::realFolder(const QString &folder)
{
    QString &known = realFolders[folder];
    if (known.isEmpty()) {
        const QFileInfo named(folder);
        known = platform::withLastSlash(named.exists() ? named.canonicalFilePath() : named.absoluteFilePath());
    }
    return known;
}

void OutputNaming::claim(const QString &path, int owner)
{
    const QString place = placeOf(path);
    const auto known = owners.constFind(place);
    owners.insert(place, known == owners.cend() || *known == owner ? owner : nobodysPlace);
}

bool OutputNaming::isClaimed(const QString &path, int inputIndex)
{
    const auto owner = owners.constFind(placeOf(path));
    return owner != owners.cend() && (*owner == nobodysPlace || *owner != inputIndex);
}
