/*
 * Holds two jobs for building a file of many pages, and a check between them. The first turns the
 * chosen files into a list of pages with thumbnails, the second writes such a list into one file.
 * lossesOfSource() tells what would be lost if that file replaced one of its own sources. Both
 * jobs look at cancelled between items and collect failures in lists, but loading goes on after a
 * failure while writing stops at the first.
 */
#include "tools/create/multipageprocess.h"

#include "core/jobsettings.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/operations/exporttarget.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "libzov/core/parallel.h"
#include "views/picture/documentpages.h"

static constexpr int thumbnailSize = 192;

LoadMultiPageProcess::LoadMultiPageProcess(const QList<PageEntry> &entries, bool allPages)
    : entries(entries)
    , allPages(allPages)
{
}

// An empty result means that the file can't be read. With allPages a whole file of 5 pages becomes
// the entries 0 to 4; without it the entry stays one, and isReduced tells that pages are left out.
// An entry that already names a page is returned as it is, with its thumbnail.
QList<PageEntry> LoadMultiPageProcess::pagesOf(const PageEntry &entry, bool *isReduced) const
{
    ZovFileInfo info;
    if (!ZOV::loadInfo(entry.picture.path, info, true))
        return {};
    *isReduced = !allPages && entry.picture.page < 0 && documentPages(entry.picture.path, info) > 1;
    if (!allPages || entry.picture.page >= 0 || info.info.imageCount < 2)
        return { entry };
    QList<PageEntry> pages;
    for (int page = 0; page < info.info.imageCount; ++page)
        pages.append({ { entry.picture.path, page } });
    return pages;
}

static QImage thumbnailOf(const PictureSource &picture)
{
    ThumbLoadParams params = makePreviewLoadParams();
    ZOV_LOAD_PARAMS &record = params.loadParams.zovParams;
    record.scaleMethod = ZOV_SCALE_HIGH_QUALITY;
    record.imageIndex = qMax(picture.page, 0);
    record.bestIcon = picture.page < 0;
    record.useEmbeddedThumb = !record.imageIndex; // it shows the first one
    return ZOV::thumbnailImage(picture.path, thumbnailSize, thumbnailSize, params, nullptr);
}

// A page of a document may take a second, so they are spread over the cores and counted one by one.
void LoadMultiPageProcess::run()
{
    const auto forEach = [this](int count, const std::function<void(int)> &task) {
        zovParallelTasks(count, QThread::idealThreadCount(), withSettings([&](int i) {
            // After a cancel the remaining tasks still come up but do nothing, so the call ends
            // soon.
            if (!cancelled)
                task(i);
        }));
    };
    // Each task writes only its own slot, which needs no lock and keeps the order of the entries.
    // The pointer is taken once beforehand, because the vector's own access from several threads
    // might detach it.
    QVector<QList<PageEntry>> found(entries.size());
    QList<PageEntry> *const pagesOfEntry = found.data();
    std::atomic<int> reduced{ 0 };
    forEach(entries.size(), [&](int i) {
        bool isReduced = false;
        pagesOfEntry[i] = pagesOf(entries[i], &isReduced);
        reduced += isReduced;
    });
    reducedFiles = reduced;

    QVector<PageEntry> all;
    for (int i = 0; i < entries.size(); ++i) {
        // After a cancel an empty slot may just mean that the file was not looked at.
        if (found[i].isEmpty() && !cancelled)
            unreadable.append(entries[i].picture.path);
        for (const PageEntry &page : qAsConst(found[i]))
            all.append(page);
    }
    emit progressStarted(all.size());
    PageEntry *const page = all.data();
    std::atomic<int> count{ 0 };
    forEach(all.size(), [&](int i) {
        if (page[i].thumbnail.isNull())
            page[i].thumbnail = thumbnailOf(page[i].picture);
        // Each task gets a number of its own, but the signals of several threads may come out of
        // order.
        emit progressChanged(++count);
    });
    // A page without a thumbnail is left out and its file counts as unreadable, listed once
    // however many of its pages failed.
    for (const PageEntry &entry : qAsConst(all)) {
        if (!entry.thumbnail.isNull())
            pages.append(entry);
        else if (!cancelled && !unreadable.contains(entry.picture.path))
            unreadable.append(entry.picture.path);
    }
}

// No value means that path is not among the sources. Otherwise the pages taken from it are
// counted, each once, with a whole file counting as page 0. If a source has 3 pages and all are
// taken, the loss of pages is struck from the result; with 2 taken it stays.
std::optional<uint> lossesOfSource(
    const QString &path, const QList<PageEntry> &pages, int formatIndex, const SaveSettings &saveSettings)
{
    QSet<int> taken;
    for (const PageEntry &entry : pages) {
        if (isNameOfSource(path, entry.picture.path))
            taken.insert(qMax(entry.picture.page, 0));
    }
    if (taken.isEmpty())
        return {};
    ZovFileInfo source;
    ZOV::readInfo(path, source);
    ZOV_SAVE_PARAMS params;
    saveSettings.toZovSaveOptionsEx(&params, formatIndex, -1, 0);
    const uint losses = Loss::of(source, nullptr, params);
    return taken.size() < source.info.imageCount ? losses : losses & ~uint(Loss::Pages);
}

CreateMultiPageProcess::CreateMultiPageProcess(const QList<PageEntry> &pages, const QString &path,
    const platform::WriteAs &as, int formatIndex, const SaveSettings &saveSettings)
    : pages(pages)
    , path(path)
    , as(as)
    , formatIndex(formatIndex)
    , saveSettings(saveSettings)
{
}

// False ends the whole job. Only an unreadable picture and an unsuitable kind are listed here; for
// other errors run() lists the target file.
bool CreateMultiPageProcess::addPage(void *writer, const PageEntry &page)
{
    const QString &file = page.picture.path;
    ZovScopedBitmap picture;
    if (loadPicture(page.picture, {}, &picture)) {
        unreadable.append(file);
        return false;
    }
    ZOV_SAVE_PARAMS params;
    saveSettings.toZovSaveOptionsEx(&params, formatIndex, picture.type, 0);
    const int status = ZOV::addPage(writer, &picture, &params);
    if (status == ZOV_TYPE_NOT_WRITABLE)
        unwritten.append(file + ": " + tr("The format does not take pictures of this kind or size."));
    return !status;
}

void CreateMultiPageProcess::run()
{
    ZOV_SAVE_PARAMS params;
    saveSettings.toZovSaveOptionsEx(&params, formatIndex, -1, 0);
    // The writer is told the number of pages in advance. An empty list leaves it null, which
    // counts as a failure to write.
    void *writer = pages.isEmpty() ? nullptr : ZOV::beginMultiPage(path, as, pages.size(), &params);
    if (!writer) {
        unwritten.append(path);
        return;
    }
    emit progressStarted(pages.size());
    bool complete = true;
    for (int i = 0; i < pages.size() && complete && !cancelled; ++i) {
        complete = addPage(writer, pages[i]);
        emit progressChanged(i + 1);
    }
    // A writer that was begun must be either ended or cancelled, and just once. The file counts as
    // done only if ending it returns 0.
    if (complete && !cancelled)
        done = !zovMultiPageEnd(writer);
    else
        zovMultiPageCancel(writer);
    if (!done && unreadable.isEmpty() && unwritten.isEmpty())
        unwritten.append(path);
}

#include "moc_multipageprocess.cpp"
