#include "image/shareddecode.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "image/fileversion.h"
#include "image/loadfailure.h"
#include "image/zovfrontend.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <condition_variable>
#include <mutex>

namespace {

struct Decode {
    Decode(const QString &path, const FileVersion &version)
        : path(path)
        , version(version)
        , params(LoadParams::forViewer(path))
    {
        params.zovParams.flags |= ZOV_LOAD_SHOW_DAMAGED;
    }

    const QString path;
    const FileVersion version;
    LoadParams params;
    std::atomic<bool> cancelled{ false };
    std::atomic<bool> finished{ false }; // from then on the rest is only read
    int status = ZOV_OK;
    QString message;
    Bitmap bitmap;
    ZovFileInfo info;
};

struct Registry {
    std::mutex mutex;
    std::condition_variable changed;
    QHash<QString, std::weak_ptr<SharedDecode::Interest>> wanted;
    std::shared_ptr<SharedDecode::Interest> early;
    bool keepsEarly = false;
};

Registry &registry()
{
    // Never destroyed: a cancelled decode may still be on its way out when the program ends.
    static auto *instance = new Registry;
    return *instance;
}

int abortWhenCancelled(int, int, void *data)
{
    if (!static_cast<Decode *>(data)->cancelled)
        return 0;
    platform::trace("### crack\n");
    return 1;
}

void runDecode(const std::shared_ptr<Decode> &decode)
{
    platform::trace("## BitmapLoadThread :: load %d %d \n", -1, -1);
    decode->params.zovParams.progress = abortWhenCancelled;
    decode->params.zovParams.progressData = decode.get();
    decode->status = decode->bitmap.load(decode->path, decode->params, &decode->info, 0);
    if (decode->status)
        decode->message = loadFailureText(decode->path, decode->status);

    const std::lock_guard lock(registry().mutex);
    decode->finished = true;
    registry().changed.notify_all();
}

} // namespace

// Held by all who want the result, but not by the decoding thread.
struct SharedDecode::Interest {
    ~Interest() { decode->cancelled = true; }

    std::shared_ptr<Decode> decode;
};

// With the mutex held, which others wait for: the disk has been asked before.
static std::shared_ptr<SharedDecode::Interest> findInterest(const QString &path, const FileVersion &version)
{
    const auto interest = registry().wanted.value(path).lock();
    return interest && interest->decode->version == version ? interest : nullptr;
}

SharedDecode SharedDecode::of(const QString &file)
{
    const SharedDecode shared = join(file);
    dropEarly();
    return shared;
}

SharedDecode SharedDecode::join(const QString &file)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    assertMayWaitForDisk();
    const FileVersion version(path);
    Registry &all = registry();
    const std::lock_guard lock(all.mutex);
    SharedDecode shared;
    shared.interest = findInterest(path, version);
    if (shared.interest)
        return shared;

    for (auto entry = all.wanted.begin(); entry != all.wanted.end();)
        entry = entry->expired() ? all.wanted.erase(entry) : std::next(entry);
    const auto decode = std::make_shared<Decode>(path, version);
    shared.interest = std::make_shared<Interest>();
    shared.interest->decode = decode;
    all.wanted.insert(path, shared.interest);
    readAside([decode] { runDecode(decode); });
    return shared;
}

QString SharedDecode::message() const
{
    return isFinished() ? interest->decode->message : QString();
}

bool SharedDecode::isUnderWay(const QString &path)
{
    const QString file = QFileInfo(path).absoluteFilePath();
    assertMayWaitForDisk();
    const FileVersion version(file);
    const std::lock_guard lock(registry().mutex);
    return findInterest(file, version) != nullptr;
}

void SharedDecode::dropEarly()
{
    const std::lock_guard lock(registry().mutex);
    registry().early.reset();
    registry().keepsEarly = false;
}

void SharedDecode::startEarly(const QString &path)
{
    // Qt takes the first thread that it meets for the main one.
    QThread::currentThread();
    // The others are not shown as images, or need the fonts of the application object.
    const uint kind = FileTypeManager::instance()->typeOf(path);
    const uint excluded = FileTypeManager::VideoOrAudio | FileTypeManager::Svg | FileTypeManager::Text
        | FileTypeManager::Archive | FileTypeManager::PostScript;
    const bool metafile = hasExtension(path, { "emf", "emz", "wmf", "wmz" });
    if (!(kind & FileTypeManager::Image) || (kind & excluded) || metafile)
        return;
    registry().keepsEarly = true;
    readAside([path] {
        const SharedDecode shared = QFileInfo(path).isFile() ? join(path) : SharedDecode();
        const std::lock_guard lock(registry().mutex);
        if (registry().keepsEarly)
            registry().early = shared.interest;
    });
}

bool SharedDecode::isFinished() const
{
    return interest && interest->decode->finished;
}

int SharedDecode::wait(Bitmap &bitmap, ZovFileInfo &info, const std::atomic<bool> *stop) const
{
    assertMayWaitForDisk();
    if (!interest)
        return ZOV_BAD_ARGUMENT;
    const Decode &decode = *interest->decode;
    std::unique_lock lock(registry().mutex);
    registry().changed.wait(lock, [&] { return decode.finished || (stop && *stop); });
    lock.unlock();
    if (stop && *stop)
        return ZOV_ABORTED;
    bitmap = decode.bitmap;
    info = decode.info;
    return decode.status;
}

void SharedDecode::wakeWaiters()
{
    const std::lock_guard lock(registry().mutex);
    registry().changed.notify_all();
}
