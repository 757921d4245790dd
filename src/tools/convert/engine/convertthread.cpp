/*
 * Runs a batch of picture conversions on a thread of its own, which plans the inputs in order and
 * either converts the results itself or hands them to a pool. Planning gives a result its name
 * before its picture is loaded for conversion; converting loads a page, applies the steps, writes
 * and reports it. The results of one input share a ConvertInput, and the one that ends last
 * decides what becomes of the original. Counts, lists and totals are under stateMutex, while
 * answerMutex serves the question about overwriting alone. Descriptions and left sidecars are
 * dealt with at the end, when no worker is left.
 */
#include "tools/convert/engine/convertthread.h"

#include "core/filenames.h"
#include "core/jobsettings.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/loadfailure.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/sidecarplaces.h"
#include "image/zovfrontend.h"
#include "items/operations/anotherphoto.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/exporttarget.h"
#include "items/operations/fileoperation.h"
#include "items/operations/renamefile.h"
#include "items/operations/telling.h"
#include "libzov/core/resultlook.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/paths.h"
#include "platform/trace.h"
#include "tools/convert/engine/memorygate.h"
#include "tools/convert/engine/reducedload.h"
#include "widgets/diskanswer.h"

#include <QCoreApplication>
#include <QScopeGuard>
#include <QSemaphore>
#include <QThreadPool>

// With four cores the gate is made with 600 MiB. A photo of 6000 by 4000 pixels with steps is
// reckoned at 24,000,000 * 7 = 168,000,000 bytes, a little more than the share of one core.
constexpr qint64 memoryOfOneCore = 150 << 20;

// One page on its way from loadPage() through applySteps() to the writer. It lives in the function
// that converts it, so the pages of a multipage file are freed one by one.
struct ConvertPage {
    // output.metadata may point to the same blocks, so they are freed here and not through output.
    ~ConvertPage() { zovFreeMetadataBlocks(&written); }

    ZovScopedBitmap bitmap;
    // First as the load found it. applySteps() then changes the bits in holds, from which
    // noteLosses() works out what is missing.
    ZovFileInfo info;
    ZOV_METADATA_BLOCK *written = nullptr; // by the steps, when those of the file stay behind
    ZOV_BITMAP output = {};                // what is saved; borrows all of it
    // A copy for each page, since loadPage() may exchange the first step while other workers read
    // the settings.
    QList<ProcessEntry> steps;
    ConvertThread::MapInfo report;
};

// The gate takes the member cores, which is at least 1; the parameter of the same name may be 0.
// Without several, items are converted on the run's own thread.
ConvertThread::ConvertThread(const ConvertSettings &settings, int cores, QObject *parent)
    : QThread(parent)
    , settings(settings)
    , cores(qMax(1, cores))
    , several(cores > 1 && (settings.inputs.size() > 1 || settings.allPages))
    , memory(std::make_unique<MemoryGate>(this->cores * memoryOfOneCore))
{
    // Signals go from the workers to receivers in other threads, and a queued connection can only
    // copy types that are registered.
    qRegisterMetaType<ConvertThread::MapInfo>("ConvertThread::MapInfo");
    qRegisterMetaType<ConvertOutcome>();
    giveSettings(this);
}

// A running QThread must not be destroyed. stop() also ends a wait for an answer, or wait() could
// hang on a question that nobody answers any more.
ConvertThread::~ConvertThread()
{
    stop();
    wait();
}

// Only asks for the end and doesn't wait for it. The flag has to come before the answer: a
// question put between the two in the other order would wait for ever.
void ConvertThread::stop()
{
    stopped = true;
    setOverwriteAnswer(OutputNaming::Cancel);
}

// Blocks the calling thread until setOverwriteAnswer() is called from another one. The signal goes
// out with answerMutex held, so an answer must not be given from within a direct connection.
int ConvertThread::askAboutOverwriting(const QString &path)
{
    QMutexLocker lock(&answerMutex);
    answerPending = !stopped;
    if (answerPending)
        emit overwriteQuestion(path);
    // A wait condition may wake up without cause, hence the loop. Waiting releases the mutex,
    // which the answer needs.
    while (answerPending)
        answered.wait(&answerMutex);
    // A stop outweighs an answer that arrived at the same time.
    return stopped ? OutputNaming::Cancel : overwriteAnswer;
}

// An answer without an open question does no harm: the next question sets answerPending again and
// waits for its own.
void ConvertThread::setOverwriteAnswer(int answer)
{
    const QMutexLocker lock(&answerMutex);
    overwriteAnswer = answer;
    answerPending = false;
    answered.wakeAll();
}

// A copy made under the lock, so the numbers fit together while workers go on counting.
ConvertThread::Counts ConvertThread::counts() const
{
    const QMutexLocker lock(&stateMutex);
    return numbers;
}

// Empty until a file has been written. With several workers it belongs to the result that was
// reported first, not to the first input.
QString ConvertThread::firstOutputFolder() const
{
    const QMutexLocker lock(&stateMutex);
    return firstFolder;
}

// In the order in which the inputs were finished. An entry with a reason in whyItStays is listed
// as well, but deleteOriginal() refuses it.
QList<ConvertThread::ConvertedInput> ConvertThread::convertedInputs() const
{
    const QMutexLocker lock(&stateMutex);
    return wholeInputs;
}

// True once a stop has been asked for and no item is at work on files. The closing work of run()
// raises the count for good, so from then on only the end of the thread counts.
bool ConvertThread::canBeLeft() const
{
    const QMutexLocker lock(&stateMutex);
    return stopped && writingItems == 0;
}

// Marks the item as working on files, which canBeLeft() has to wait for. An item that tries again
// under another name is counted once.
bool ConvertThread::beginWriting(ConvertItem &item)
{
    if (!item.writes && !mayBegin(folderOfPath(item.name.path), stopped))
        return false;
    // stopped is looked at again under the lock. Otherwise canBeLeft() could find a count of 0
    // just before this item begins to write.
    const QMutexLocker lock(&stateMutex);
    if (!item.writes && !stopped) {
        item.writes = true;
        ++writingItems;
    }
    return item.writes;
}

// Description files are read and written as a whole, so not while others work.
static void moveDescriptions(const QMap<QString, QStringList> &resultsOfDeleted)
{
    // The keys are the deleted originals, the values their results.
    DescriptionFile descriptions;
    for (auto original = resultsOfDeleted.cbegin(); original != resultsOfDeleted.cend(); ++original) {
        const QString text = descriptions.description(original.key());
        if (text.isEmpty())
            continue;
        for (const QString &result : *original)
            descriptions.setDescription(result, text, true);
        // The old entry goes only after the copies have been saved, or a failed save would lose
        // the text.
        if (descriptions.save())
            descriptions.removeEntry(original.key());
    }
}

void ConvertThread::run()
{
    clock.start();
    // A question blocks the thread that asks for a name. During planning that is this one, while
    // the pool goes on with what it has.
    naming
        = std::make_unique<OutputNaming>(settings, [this](const QString &path) { return askAboutOverwriting(path); });
    QThreadPool pool;
    pool.setMaxThreadCount(cores);
    // Enough to keep all busy; what waits here holds the metadata of its file.
    QSemaphore places(4 * cores);

    for (int i = 0; i < settings.inputs.size() && !stopped; ++i) {
        const QList<ConvertItem> items = planInput(i);
        for (const ConvertItem &item : items) {
            // Here an item is finished before the next input is planned.
            if (!several) {
                convertItem(item);
                continue;
            }
            // Holds up the planning while 4 * cores items wait or are at work, which is 32 with
            // eight cores. A place becomes free at the end of a job, not at its start.
            places.acquire();
            pool.start(withSettings([this, item, &places] {
                // The pool keeps the cores busy already, so the library shall not split up the
                // work of one item as well. The former setting is put back afterwards.
                const bool parallel = zovSetParallel(false);
                convertItem(item);
                zovSetParallel(parallel);
                places.release();
            }));
        }
    }
    // The jobs refer to places, so none may be left when it is destroyed. The lists used below are
    // complete only now, too.
    pool.waitForDone();
    {
        const QMutexLocker lock(&stateMutex);
        // Never taken back: files are still changed below, and canBeLeft() has to say no until the
        // thread ends.
        ++writingItems;
    }
    for (const QString &path : filesThatStillTell(replacedInputs, settings.cleanedMetadata(), stopped))
        emit info(-1, path, tr("It still holds what was removed from the photo beside it"));
    moveDescriptions(resultsOfDeleted);
    // Without the recycle bin the sidecars stay where they are.
    if (settings.useRecycleBin)
        discardSidecars(leftSidecars(resultsOfDeleted.keys()));
}

// Comics and a few documents are known to the front end's load alone.
static int readFileInfo(const QString &path, ZovFileInfo *info)
{
    // The short way first. Only when it fails is the whole picture loaded, for its info and
    // status; the pixels are thrown away.
    if (ZOV::loadInfo(path, *info, true))
        return ZOV_OK;
    ZovScopedBitmap unused;
    return ZOV::load(path, &unused, LoadParams(), info);
}

static int outputFormat(const ConvertSettings &settings, const ZovFileInfo &info)
{
    // A chosen format is taken as it is. With -1 an input in a format that can be read but not
    // written becomes a PNG.
    if (settings.format >= 0)
        return settings.format;
    return zovFormatIsWritable(info.formatIndex()) ? info.formatIndex() : zovGetFormatIndexByName("png");
}

// Letters can't be read on paper in a screen's resolution, so that counts only where the user has chosen it. Steps
// count the pixels that their preview shows. 0 for what is no page.
static int pageDpi(const ConvertSettings &settings, const ZOV_FILEINFO &file)
{
    // For a readable resolution of 300 and no steps, a setting of 200 gives 200, while one left at
    // its default gives 300. With steps the answer is 0.
    const int chosen = settings.loadOptions.PDFDpi, readable = settings.actions.isEmpty() ? paperDpi(file) : 0;
    return readable && chosen != LoadOptions().PDFDpi ? chosen : readable;
}

// Works out the size without loading the picture. A page of 595 by 842 at 72 dpi that is drawn at
// 300 becomes 2479 by 3508; then each step changes the size that the one before it left.
static ZovFileInfo predictOutcome(const ConvertSettings &settings, const ZovFileInfo &info)
{
    ZovFileInfo outcome = info;
    const QSize size = uprightSize(info);
    outcome.info.width = size.width();
    outcome.info.height = size.height();
    if (const int dpi = pageDpi(settings, info.info)) {
        outcome.info.width = qRound(double(size.width()) * dpi / info.info.xDpi);
        outcome.info.height = qRound(double(size.height()) * dpi / info.info.xDpi);
    }
    for (const ProcessEntry &step : settings.actions)
        step.process->updateSize(&outcome.info, step.params);
    return outcome;
}

// Names the results of one input, or tells why there are none.
QList<ConvertItem> ConvertThread::planInput(int index)
{
    const QString &path = settings.inputs[index];
    const QFileInfo file(path);
    // Held by each of the items, so it lives until the last of them is done, on whatever thread
    // that is.
    const auto input = std::make_shared<ConvertInput>();
    input->path = path;
    input->index = index;
    input->size = file.size();
    // Taken before the file is read. deleteOriginal() compares it later, so a change in between
    // saves the original.
    input->changed = file.metadataChangeTime();
    input->attributes = MyFileAttribute(path);
    // Where neither names nor the number of results depend on it, reading the info is left to
    // convertItem(), which the workers can do side by side.
    const bool needsInfo = settings.allPages || settings.multipage || naming->needsImageInfo();
    const auto info = std::make_shared<ZovFileInfo>();
    const int status = needsInfo ? readFileInfo(path, info.get()) : ZOV_OK;

    // An info that was not read has a count of 0, hence the minimum of 1.
    const int format = outputFormat(settings, *info), pageCount = qMax(1, info->info.imageCount);
    const bool inOneFile = settings.multipage && pageCount > 1 && zovFormatIsMultiPage(format);
    // A file of five pages gives five results with allPages, but one when they go into a single
    // file, and one for its first page otherwise. A file that can't be read gives none.
    const int results = status ? 0 : settings.allPages && !inOneFile ? pageCount : 1;
    const ZovFileInfo outcome = needsInfo && !status ? predictOutcome(settings, *info) : ZovFileInfo();

    // Both are set before an item is handed out, so the count can't reach 0 too early. From here
    // on whole is only ever cleared.
    input->openItems = results;
    input->whole = results > 0;

    QList<ConvertItem> items;
    for (int page = 0; page < results && !stopped; ++page) {
        const ConvertItem item = { input, needsInfo ? info : nullptr, inOneFile ? ConvertItem::allPages : page,
            pageCount, format, naming->outputFileName({ index, *info, outcome, format, inOneFile }) };
        input->spared |= item.name.sparesInput;
        const ConvertOutcome planned = followName(item.name);
        if (planned == ConvertOutcome::Saved) {
            items.append(item);
        } else if (planned != ConvertOutcome::Stopped) {
            // A skipped result leaves the count at once: of three pages with one skipped, two
            // remain open. The original has to stay then, as not all of it is in a result.
            input->whole = false;
            --input->openItems;
            reportSaved(item, item.name.path, {}, planned);
        }
    }
    if (status)
        emit loaded(reportIndex(index), path, {}, status, loadFailureText(path, status));

    {
        const QMutexLocker lock(&stateMutex);
        ++plannedInputs;
        // An input without items counts as one, which the call of reportProgress() below ticks
        // off.
        plannedItems += qMax(1, items.size());
        // Nobody else counts such an input, since convertItem() is never called for it.
        numbers.finishedInputs += items.isEmpty() && !stopped;
    }
    if (items.isEmpty())
        reportProgress();
    return items;
}

// Inputs that are not planned yet count as one item each. With 4 of 10 inputs planned as 6 items
// the total is 6 + 10 - 4 = 12. After the third item that makes 25 percent with 9 remaining, and 8
// seconds so far give 8000 * 9 / 4 = 18000 ms to go. Emitting under the lock keeps the signals in
// order.
void ConvertThread::reportProgress()
{
    const QMutexLocker lock(&stateMutex);
    ++finishedItems;
    const int total = plannedItems + settings.inputs.size() - plannedInputs, remaining = total - finishedItems;
    emit progress(int(qint64(finishedItems) * 100 / total), remaining,
        int(qMin<qint64>(clock.elapsed() * remaining / (finishedItems + 1), INT_MAX)));
}

// What the work on one picture takes at its peak, by experience.
static qint64 memoryFor(const QList<ProcessEntry> &steps, const ZovFileInfo &file)
{
    // Most steps make a copy. The decoder of a progressive JPEG keeps the coefficients of the whole picture.
    const int bytesForPixel = (steps.isEmpty() ? 4 : 7) + (file.info.jpegFlags & ZOV_JPEG_PROGRESSIVE ? 3 : 0);
    // A progressive JPEG of 6000 by 4000 pixels with steps takes 24,000,000 * 10 = 240,000,000
    // bytes. 20000 by 20000 pixels would already overflow an int, hence the qint64.
    const qint64 whole = qint64(file.info.width) * file.info.height * bytesForPixel;
    // The load parameters are only there to be filled in. loadPage() makes the same request in
    // earnest, so estimate and load agree.
    LoadParams unused(QString(), -1, 0);
    return requestReducedLoad(steps, file, &unused) ? whole / 4 : whole;
}

void ConvertThread::convertItem(const ConvertItem &item)
{
    // What still waits in the pool at a stop ends here, without a report.
    if (stopped)
        return;
    // info, name and writes change in this copy alone; the input behind the pointer is shared.
    ConvertItem known = item;
    if (!known.info) {
        const auto info = std::make_shared<ZovFileInfo>();
        // A failure needs no handling here, since loadPage() meets it again and reports it.
        ZOV::loadInfo(item.input->path, *info, true);
        known.info = info;
    }
    // Takes back what beginWriting() has added, on every way out. It runs after finishInput(), so
    // canBeLeft() also waits for the deletion of an original.
    const auto end = qScopeGuard([&] {
        const QMutexLocker lock(&stateMutex);
        writingItems -= known.writes;
    });
    const MemoryGate::Pass pass(*memory, memoryFor(settings.actions, *known.info));
    const ConvertOutcome outcome = item.page == ConvertItem::allPages ? convertAllPages(known) : convertPage(known);
    // openItems stays above 0 then, so finishInput() is not reached for this input and its
    // original is kept.
    if (outcome == ConvertOutcome::Stopped)
        return;
    // That includes an input that was replaced, copied or kept: there is no original beside a new
    // result that could go.
    if (outcome != ConvertOutcome::Saved)
        item.input->whole = false;
    // Only one thread sees the 0. The others have cleared whole before they counted down, so
    // finishInput() reads its final value.
    if (--item.input->openItems == 0) {
        finishInput(item);
        const QMutexLocker lock(&stateMutex);
        ++numbers.finishedInputs;
    }
    reportProgress();
}

// The library calls this while it loads and saves; anything but 0 makes it give up. The pointer
// has to be that of the atomic flag itself, as the cast can't check it.
static int stopRequested(int, int, void *stopped)
{
    return *static_cast<std::atomic<bool> *>(stopped);
}

// "Adobe RGB" stands in some photos' EXIF data alone, which would have it wrong after the conversion.
static void convertMarkedProfile(ZOV_BITMAP *bitmap, LoadParams &params)
{
    params.applyInteropProfile = true;
    ZOV::applyInteropProfile(bitmap, params);
    if (zovFindIccBlock(bitmap->metadata))
        zovExifSetSrgb(bitmap->metadata);
}

// Fills in the bitmap, info, steps and report of the page and returns the library's status. A
// failure is told by the signal loaded, a stop by the status alone.
int ConvertThread::loadPage(const ConvertItem &item, int page, ConvertPage *result)
{
    const QString &path = item.input->path;
    const int index = reportIndex(item.input->index);
    if (several)
        emit load(index, path);

    LoadParams params(QString(), -1, 0);
    settings.loadOptions.prepareLoadParams(path, &params.zovParams, -1, false, !settings.keepICC);
    params.mergeXmpSidecar = true;
    // The two belong together: if the pixels were turned and the tag stayed, a viewer would turn
    // the result once more.
    params.applyOrientation = params.resetOrientationTag = true;
    params.applyInteropProfile = settings.keepICC && settings.loadOptions.useICCProfile;
    ZOV_LOAD_PARAMS &record = params.zovParams;
    record.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;
    record.imageIndex = page;
    // Only for a single result from the first page. Where all pages are wanted each index has to
    // give its own picture; item.page is -1 when they share one file.
    record.bestIcon = !settings.allPages && item.page == 0;
    record.progress = stopRequested;
    record.progressData = &stopped;
    // Without its profile a picture has to be in the colours that everybody takes for granted.
    record.iccFlags = settings.keepICC ? ZOV_ICC_USE : ZOV_ICC_USE | ZOV_ICC_CONVERT;
    // The pointer is exchanged for null, so the record doesn't keep the address of freed memory
    // for the load.
    if (!settings.keepICC)
        free(std::exchange(record.outputProfile, nullptr));

    if (const int dpi = pageDpi(settings, item.info->info))
        record.pdfDpi = uint16_t(dpi);
    result->steps = settings.actions;
    // A value means that the picture comes smaller than it is in the file, and is the step to
    // apply in place of the first one. It needs a first step to replace, so there must be none
    // without steps.
    std::optional<ProcessEntry> firstStep = requestReducedLoad(settings.actions, *item.info, &params);
    const int status = ZOV::load(path, &result->bitmap, params, &result->info);
    if (!status && !firstStep)
        firstStep = drawInFinalSize(path, page, settings.actions, &result->bitmap);
    if (firstStep)
        result->steps.first() = *firstStep;
    // Comes before the status, since a load that was broken off by a stop is no failure to report.
    if (stopped)
        return ZOV_ABORTED;
    if (status) {
        emit loaded(index, path, {}, status, loadFailureText(path, status));
        return status;
    }
    if (!settings.keepICC)
        convertMarkedProfile(&result->bitmap, params);
    // Neither the first page nor a file with all pages (-1). A later page may lack the texts of
    // the file, so it gets them from there.
    if (item.page > 0) {
        const bool keepUtf8 = MyThumbSettings::instance()->metadataOptions.utf8Save;
        takeDescription(&result->bitmap.metadata, item.info->info.metadata, keepUtf8);
        // A copy, because the bitmap owns its comment while the info is shared with the items of
        // other pages.
        if (!result->bitmap.comment && item.info->info.comment)
            result->bitmap.comment = strdup(item.info->info.comment);
    }
    {
        const QMutexLocker lock(&stateMutex);
        ++numbers.loadedCount;
    }

    const ZOV_BITMAP &bitmap = result->bitmap;
    // After a reduced load the bitmap is smaller than the picture, so the size comes from the
    // file's info.
    const QSize size = firstStep ? uprightSize(*item.info) : QSize(bitmap.width, bitmap.height);
    // Counted from 1, and -1 for a file with one picture. Where the load has chosen picture 3 for
    // page 0, the number is 4.
    const int pageNumber = result->info.info.imageCount > 1 ? std::max(page, result->info.info.selectedImage) + 1 : -1;
    result->report = { { "page", pageNumber }, { "width", size.width() }, { "height", size.height() },
        { "bpp", bitmap.components * bitmap.bitsPerComponent } };
    emit loaded(index, path, result->report, ZOV_OK, {});
    if (result->info.info.bitsPerComponent > 8)
        emit info(index, path, tr("WARNING: Image will be converted to 24-bit RGB (8bits per channel)"));
    return ZOV_OK;
}

// As the viewer does: what was only turned still shows the same.
static ForgetOldPixels forgetterFor(const ConvertSettings &settings)
{
    // The strongest need wins, whatever the order: a step that changes the picture sets
    // forgetOldPictures, and a later one that only turns it leaves that alone. Null when there are
    // no steps or only such as deal with metadata.
    ForgetOldPixels forget = nullptr;
    for (const ProcessEntry &step : settings.actions) {
        if (step.process->showsTheSame())
            forget = forget ? forget : forgetOldPreviews;
        else if (step.process->category != ProcessBase::Metadata)
            forget = forgetOldPictures;
    }
    return forget;
}

// Whether the result may take the place of its original. One that lacks a step is better than none, but no more.
bool ConvertThread::applySteps(const ConvertItem &item, ConvertPage &page)
{
    bool allDone = true;
    const ConvertTarget target
        = { item.name.counter, fileNameOfPath(item.name.path), settings.keepMeta ? nullptr : &page.written };
    for (const ProcessEntry &step : qAsConst(page.steps)) {
        if (stopped)
            break;
        const bool done = step.process->apply(item.input->path, &page.bitmap, step.params, target);
        platform::trace("==> %s \n", step.process->name());
        if (!done) {
            // The remaining steps are still applied and the result is saved, but the original may
            // be neither deleted for it nor replaced by it.
            item.input->whole = false;
            const QString name = QCoreApplication::translate("Convert", step.process->name());
            emit stepFailed(reportIndex(item.input->index), item.input->path, name);
            allDone = false;
        }
    }
    // page.output has not been filled in yet, so a caller must look at stopped before it saves
    // anything.
    if (stopped)
        return false;
    if (const ForgetOldPixels forgetOldPixels = forgetterFor(settings)) {
        // Asked before the old pictures are dropped below; afterwards noteLosses() could not learn
        // that there had been any.
        if (forgetOldPixels == forgetOldPictures && holdsOldPicture(page.bitmap.metadata))
            page.info.info.holds |= ZOV_HOLDS_PICTURES;
        forgetOldPixels(&page.bitmap.metadata);
    }
    // Only now, because a step may have given the bitmap other pixels or metadata, and this copy
    // borrows its pointers.
    page.output = page.bitmap;
    if (!settings.keepMeta) {
        // The profile belongs to the colours.
        if (const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(page.bitmap.metadata))
            zovSetMetadataBlock(&page.written, profile->type, profile->data, profile->size);
        // What the user leaves behind on purpose is no loss, so noteLosses() must not find it.
        page.info.info.holds &= ~ZOV_HOLDS_DATA;
        page.output.metadata = page.written;
        page.output.comment = nullptr;
    }
    noteLosses(item, page);
    // The losses are those of the whole input so far: a guarded one on an earlier page also keeps
    // a later page from replacing the file.
    return allDone && !(item.input->losses & Loss::Guarded);
}

// noteLosses() uses this too, so the losses are judged by the same parameters with which the file
// is written.
ZOV_SAVE_PARAMS ConvertThread::saveParamsFor(const ConvertItem &item, const ConvertPage &page)
{
    ZOV_SAVE_PARAMS params;
    settings.loadOptions.saveSettings.toZovSaveOptionsEx(
        &params, item.format, page.output.type, page.info.info.jpegQuality);
    // Whether the profile is kept is decided by the run and not by the stored options of the
    // format.
    params.flags = settings.keepICC ? params.flags | ZOV_SAVE_KEEP_ICC : params.flags & ~ZOV_SAVE_KEEP_ICC;
    // In these cases the result may be all that is left of the picture.
    if (settings.delOrg || settings.originalsGoLater || item.name.kind == OutputNaming::Name::Overwrites)
        params.flags |= ZOV_SAVE_MUST_OPEN;
    // What is to go has been taken out of page.output already, so the writer may keep all that it
    // is given.
    params.keepExif = params.keepIptc = params.keepXmp = 1;
    // A new thumbnail would bring back the EXIF data that are to stay away.
    params.rebuildThumbnail &= !(settings.cleanedMetadata() & (ZOV_CLEAN_EXIF | ZOV_CLEAN_THUMBNAIL));
    // Some writers take ten seconds for a photo. What is half written never gets its name.
    params.progress = stopRequested;
    params.progressData = &stopped;
    return params;
}

// Saved: nothing keeps the result from being written.
ConvertOutcome ConvertThread::followName(const OutputNaming::Name &name)
{
    switch (name.kind) {
    case OutputNaming::Name::Cancelled:
        // Cancelling one name ends the whole run.
        stopped = true;
        return ConvertOutcome::Stopped;
    case OutputNaming::Name::Skipped:
        return ConvertOutcome::SkippedExisting;
    case OutputNaming::Name::ReadOnly:
        return ConvertOutcome::ReadOnlyOriginal;
    default:
        return ConvertOutcome::Saved;
    }
}

// A name that is taken when the result appears counts as taken: another run may have had the same plan.
ConvertOutcome ConvertThread::writeUnderFreeName(ConvertItem &item, const WritePicture &write)
{
    ConvertOutcome outcome = writeResult(settings, item, write);
    // settleTakenName() changes item.name, and the writers read it anew at each attempt, so they
    // notice when the new name is that of the input or no longer is.
    while (outcome == ConvertOutcome::NameTaken && !stopped) {
        naming->settleTakenName(item.input->path, item.name);
        outcome = followName(item.name);
        if (outcome == ConvertOutcome::Saved)
            outcome = writeResult(settings, item, write);
    }
    // A name that is still taken here means that a stop has ended the loop. NameTaken itself must
    // not reach a report.
    return outcome == ConvertOutcome::NameTaken ? ConvertOutcome::Stopped : outcome;
}

ConvertOutcome ConvertThread::convertPage(ConvertItem &item)
{
    const QString &input = item.input->path;
    ConvertPage page;
    if (const int status = loadPage(item, item.page, &page))
        return ConvertOutcome::of(status);
    const bool mayReplace = applySteps(item, page);
    if (!beginWriting(item))
        return ConvertOutcome::Stopped;
    // Layers make one picture together.
    if (!settings.allPages && !(page.info.info.holds & ZOV_HOLDS_LAYERS))
        page.report["pictures"] = page.info.info.imageCount;

    std::unique_ptr<PictureTexts> texts; // when the input is replaced
    const ConvertOutcome outcome = saveResult(item, page.report, [&](const QString &path, const platform::WriteAs &as) {
        // Asked within the writer, since another attempt may have another name.
        const bool isInPlace = isNameOfSource(item.name.path, input);
        if (!mayReplace && isInPlace)
            return ConvertOutcome(ConvertOutcome::OriginalStays);
        const ZOV_SAVE_PARAMS params = saveParamsFor(item, page);
        // Kept outside the writer because the sidecar is changed from it after the save. Nothing
        // may be carried over like that once metadata are to be cleaned.
        texts = isInPlace && !settings.cleanedMetadata()
            ? textsOfShown(input, item.info->info.metadata, page.output.metadata)
            : nullptr;
        // Has to live until the save is done, as output borrows its blocks.
        const EditedMetadata ofFile = texts ? texts->ofFile() : EditedMetadata();
        ZOV_BITMAP output = page.output;
        output.metadata = texts ? ofFile.blocks : page.output.metadata;
        return ConvertOutcome::of(ZOV::save(path, as, &output, &params));
    });
    const int index = reportIndex(item.input->index);
    const auto choosesProfile = [](const ProcessEntry &step) { return step.process->choosesProfile(step.params); };
    if (outcome.hasFile() && !settings.keepICC && std::any_of(page.steps.begin(), page.steps.end(), choosesProfile))
        emit info(
            index, item.name.path, tr("Its colors were turned back to sRGB, since \"Preserve color profile\" is off"));
    // Without texts the sidecar follows the metadata of the picture first and then, if those of
    // the file stay behind, what the steps have written. The second is not tried when the first
    // fails.
    const auto letSidecarFollowPage = [&] {
        return texts ? texts->letSidecarFollow(item.name.path)
                     : letSidecarFollow(item.name.path, page.bitmap.metadata, forgetterFor(settings))
                && (settings.keepMeta || letSidecarFollow(item.name.path, page.written));
    };
    // The sidecar is touched only after the input has really been replaced. By then item.name.path
    // is the final name.
    if (outcome == ConvertOutcome::ReplacedInput && !letSidecarFollowPage())
        emit info(index, input, tr("The XMP sidecar could not be changed"));
    return outcome;
}

// Loads, changes and adds one page after the other, so only one picture is held at a time. The
// first page that fails ends the file.
ConvertOutcome ConvertThread::writeAllPages(ConvertItem &item, const QString &path, const platform::WriteAs &as)
{
    void *file = nullptr;
    ConvertOutcome outcome = ConvertOutcome::Saved;
    for (int number = 0; number < item.pageCount && outcome == ConvertOutcome::Saved; ++number) {
        ConvertPage page;
        outcome = ConvertOutcome::of(loadPage(item, number, &page));
        if (outcome == ConvertOutcome::Saved && !applySteps(item, page)
            && isNameOfSource(item.name.path, item.input->path))
            outcome = ConvertOutcome::OriginalStays;
        if (outcome != ConvertOutcome::Saved)
            break;
        const ZOV_SAVE_PARAMS params = saveParamsFor(item, page);
        // The file is begun with the first page at hand, since the parameters depend on its
        // picture. If that page can't be loaded, no file is begun.
        if (!file)
            file = ZOV::beginMultiPage(path, as, item.pageCount, &params);
        outcome = ConvertOutcome::of(stopped ? ZOV_ABORTED
                : file                       ? ZOV::addPage(file, &page.output, &params)
                                             : ZOV_CANNOT_CREATE);
    }
    // Until here nothing stands under the final name, so a stop can still drop it all.
    if (outcome == ConvertOutcome::Saved && beginWriting(item))
        return ConvertOutcome::of(zovMultiPageEnd(file));
    // zovMultiPageEnd() would put the cut file in the place of a whole one.
    zovMultiPageCancel(file);
    // Saved means here that the pages were fine but beginWriting() refused.
    return outcome == ConvertOutcome::Saved ? ConvertOutcome::Stopped : outcome;
}

ConvertOutcome ConvertThread::convertAllPages(ConvertItem &item)
{
    return saveResult(
        item, {}, [&](const QString &path, const platform::WriteAs &as) { return writeAllPages(item, path, as); });
}

// Afterwards item.name.path is the file that the user finds.
ConvertOutcome ConvertThread::saveResult(ConvertItem &item, const MapInfo &report, const WritePicture &write)
{
    const ConvertOutcome outcome = writeUnderFreeName(item, write);
    QString &path = item.name.path;
    if (outcome == ConvertOutcome::Stopped)
        return outcome;
    if (outcome == ConvertOutcome::InputCopied || outcome == ConvertOutcome::InputKept)
        path = item.name.copyPath;
    // A result can consist of several files. An outcome without a file still needs one report,
    // under the planned name.
    QStringList files = outcome.hasFile() ? filesOfResult(path) : QStringList(path);
    path = files.first();
    if (settings.orgDate && (outcome == ConvertOutcome::Saved || outcome == ConvertOutcome::ReplacedInput))
        item.input->attributes.applyTo(path, MyFileAttribute::Times);
    // Changed in both places, so the report and the caller get the name that is on the disk now.
    if (outcome == ConvertOutcome::ReplacedInput)
        files.first() = path = withChosenCase(item);
    // Each file is counted and reported, so a result made of three files adds three to
    // writtenCount.
    for (const QString &file : qAsConst(files))
        reportSaved(item, file, report, outcome);
    if (outcome == ConvertOutcome::ReplacedInput)
        reportLosses(item);
    return outcome;
}

// Once the input has been replaced. Its path then.
QString ConvertThread::withChosenCase(const ConvertItem &item) const
{
    const QString &path = item.name.path, folder = folderOfPath(path);
    // If the renaming fails the old path is returned, under which the file still stands.
    const bool isRenamed = !item.name.newCase.isEmpty()
        && renameItemFileWithCompanions(folder, FileOperation::File(path), item.name.newCase);
    return isRenamed ? folder + item.name.newCase : path;
}

void ConvertThread::reportSaved(
    const ConvertItem &item, const QString &path, MapInfo report, const ConvertOutcome &outcome)
{
    {
        const QMutexLocker lock(&stateMutex);
        if (outcome.hasFile()) {
            report["isize"] = item.input->size;
            report["osize"] = QFileInfo(path).size();
            // False for the first file of an input and true for the later ones, so it must be read
            // before the path is appended below.
            report["is_next_page"] = !item.input->results.isEmpty();
            ++numbers.writtenCount;
            numbers.overwrittenCount += item.name.kind == OutputNaming::Name::Overwrites;
            if (firstFolder.isEmpty())
                firstFolder = folderOfPath(path);
            item.input->results.append(path);
        }
        if (outcome == ConvertOutcome::ReplacedInput)
            replacedInputs.append(path);
        numbers.stayedOriginals += outcome == ConvertOutcome::OriginalStays;
        numbers.skippedCount
            += outcome == ConvertOutcome::SkippedExisting || outcome == ConvertOutcome::ReadOnlyOriginal;
    }
    // Emitted after the lock has been released, so a receiver may ask for counts(). A skipped
    // result is reported under its input, as the file with that name is not from this run.
    emit saved(reportIndex(item.input->index), outcome == ConvertOutcome::SkippedExisting ? item.input->path : path,
        report, outcome);
}

void ConvertThread::finishInput(const ConvertItem &item)
{
    // Called once for an input, by the item that ended last, and not at all when a stop left one
    // open.
    const QString &path = item.input->path;
    // Perhaps with other capitals since
    const auto isInput = [&](const QString &result) {
        return platform::samePath(result, path) || platform::foldedName(result) == platform::foldedName(path);
    };
    // "a.xmp" may speak for "a.png", too, or for that alone once its original has gone.
    const auto lookAtSidecars = qScopeGuard([&] {
        // Runs on each way out and after a deletion, so exists() tells whether the original is
        // really gone. While it is there, its sidecar may still speak for it and nothing is to be
        // forgotten.
        for (const QString &result : qAsConst(item.input->results)) {
            if (!isInput(result)
                && !letSidecarFollowCopy(result, QFileInfo::exists(path) ? nullptr : forgetterFor(settings)))
                emit info(reportIndex(item.input->index), result, tr("The XMP sidecar could not be changed"));
        }
    });
    if (!item.input->whole || stopped)
        return;
    const uint losses = item.input->losses, guarded = losses & Loss::Guarded;
    const QString whyItStays = guarded
        ? tr("The original stays, since the result lacks %1")
              .arg(Loss::names(losses & (Loss::Guarded | Loss::Original | Loss::Pictures)))
        : zovCanLookAtResults(item.format) ? QString()
                                           : tr("The original stays, since the result can't be opened here");
    const ConvertedInput original = { path, item.input->changed, lossText(item), whyItStays };
    {
        const QMutexLocker lock(&stateMutex);
        // Listed even if it has to stay; the reason goes along for whoever wants to delete it
        // later.
        wholeInputs.append(original);
    }
    // Told only where the user could expect the original to go or to be replaced.
    if (!whyItStays.isEmpty() && (settings.delOrg || item.input->spared))
        reportStay(item, whyItStays);
    if (!whyItStays.isEmpty() || !settings.delOrg)
        return;
    // Before the deletion, while the marks can still be read from the original.
    for (const QString &result : qAsConst(item.input->results))
        giveMarksToCopy(path, result);
    if (!deleteOriginal(original, settings.useRecycleBin)) {
        reportStay(item, tr("The original could not be deleted"));
        return;
    }
    reportLosses(item);
    const QMutexLocker lock(&stateMutex);
    // run() moves the descriptions from these entries once all workers are done.
    resultsOfDeleted.insert(path, item.input->results);
}

void ConvertThread::noteLosses(const ConvertItem &item, const ConvertPage &page)
{
    uint losses = Loss::of(page.info, &page.output, saveParamsFor(item, page));
    // Every other conversion costs some quality.
    losses &= ~uint(Loss::Quality);
    // Pages are not lost when each has its own result or all share one. If the load finds five
    // where three were planned, the loss stands.
    if (page.info.info.imageCount <= item.pageCount && (item.page == ConvertItem::allPages || settings.allPages))
        losses &= ~uint(Loss::Pages);
    // fetch_or() gives back what was known before, so workers on pages of the same input don't
    // repeat the message for the same loss.
    const uint known = item.input->losses.fetch_or(losses);
    // Nobody sees that on the result.
    if ((losses & ~known & Loss::Metadata) && !settings.delOrg && !isNameOfSource(item.name.path, item.input->path))
        emit info(reportIndex(item.input->index), item.input->path,
            tr("The format has no room for: %1").arg(Loss::names(losses & Loss::Metadata)));
}

// Empty when nothing is lost, which reportLosses() takes as nothing to say.
QString ConvertThread::lossText(const ConvertItem &item)
{
    const uint losses = item.input->losses;
    return losses ? tr("The original also had: %1").arg(Loss::names(losses)) : QString();
}

void ConvertThread::reportStay(const ConvertItem &item, const QString &reason)
{
    {
        const QMutexLocker lock(&stateMutex);
        ++numbers.stayedOriginals;
    }
    emit info(reportIndex(item.input->index), item.input->path, reason);
}

// Only once the original has gone.
void ConvertThread::reportLosses(const ConvertItem &item)
{
    const QString text = lossText(item);
    if (!text.isEmpty())
        emit info(reportIndex(item.input->index), item.input->path, text);
}

// Needs only the entry, so it also serves for deleting after the run. True only if the file was
// deleted.
bool deleteOriginal(const ConvertThread::ConvertedInput &original, bool useRecycleBin)
{
    // The results lack what another program has written meanwhile. Its times may be the old ones.
    if (!original.whyItStays.isEmpty() || QFileInfo(original.path).metadataChangeTime() != original.changed)
        return false;
    // A file that is write-protected may go to the recycle bin, from where it can come back, but
    // is not deleted for good.
    if (!useRecycleBin && MyFileAttribute(original.path).isReadOnly())
        return false;
    return FileOperation::deleteFile(original.path, useRecycleBin);
}

#include "moc_convertthread.cpp"
