#include "tools/create/multipageprocess.h"

#include "core/jobsettings.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "libzov/core/parallel.h"
#include "platform/paths.h"

static constexpr int thumbnailSize = 192;

LoadMultiPageProcess::LoadMultiPageProcess(const QList<PageEntry> &entries, bool allPages)
    : entries(entries)
    , allPages(allPages)
{
}

QList<PageEntry> LoadMultiPageProcess::load(const PageEntry &entry) const
{
    const PictureSource &source = entry.picture;
    QList<PageEntry> found;
    ZovFileInfo info;
    if (!ZOV::loadInfo(source.path, info, true))
        return found;
    const bool eachPage = allPages && source.page < 0 && info.info.imageCount > 1;
    if (!eachPage && !entry.thumbnail.isNull())
        return { entry };
    ThumbLoadParams params = makePreviewLoadParams();
    ZOV_LOAD_PARAMS &record = params.loadParams.zovParams;
    record.scaleMethod = ZOV_SCALE_HIGH_QUALITY;
    for (int page = 0; page < (eachPage ? info.info.imageCount : 1) && !cancelled; ++page) {
        record.imageIndex = eachPage ? page : qMax(source.page, 0);
        record.bestIcon = !eachPage && source.page < 0;
        record.useEmbeddedThumb = !record.imageIndex; // it shows the first one
        const QImage thumbnail = ZOV::thumbnailImage(source.path, thumbnailSize, thumbnailSize, params, nullptr);
        if (!thumbnail.isNull())
            found.append({ { source.path, eachPage ? page : source.page }, thumbnail });
    }
    return found;
}

void LoadMultiPageProcess::run()
{
    emit progressStarted(entries.size());
    QVector<QList<PageEntry>> found(entries.size());
    QList<PageEntry> *const result = found.data();
    std::atomic<int> count{ 0 };
    zovParallelTasks(entries.size(), QThread::idealThreadCount(), withSettings([&](int i) {
        if (!cancelled)
            result[i] = load(entries[i]);
        emit progressChanged(++count);
    }));
    for (int i = 0; i < entries.size(); ++i) {
        if (found[i].isEmpty() && !cancelled)
            unreadable.append(entries[i].picture.path);
        pages += found[i];
    }
}

std::optional<uint> lossesOfSource(
    const QString &path, const QList<PageEntry> &pages, int formatIndex, const SaveSettings &saveSettings)
{
    QSet<int> taken;
    for (const PageEntry &entry : pages) {
        if (platform::samePath(entry.picture.path, path))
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
    if (complete && !cancelled)
        done = !zovMultiPageEnd(writer);
    else
        zovMultiPageCancel(writer);
    if (!done && unreadable.isEmpty() && unwritten.isEmpty())
        unwritten.append(path);
}

#include "moc_multipageprocess.cpp"
