#include "image/shareddecode.h"

#include "core/filetypemanager.h"
#include "image/fileversion.h"
#include "image/zovfrontend.h"
#include "platform/trace.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

namespace {

struct Decode {
    explicit Decode(const QString &path)
        : path(path)
        , version(path)
        , params(LoadParams::forViewer(path))
    {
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
    std::list<const Decode *> running;
    std::shared_ptr<SharedDecode::Interest> early;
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
        decode->message = QString::fromUtf8(zovGetLastLoadMessage());

    const std::lock_guard lock(registry().mutex);
    decode->finished = true;
    registry().running.remove(decode.get());
    registry().changed.notify_all();
}

} // namespace

// Held by all who want the result, but not by the decoding thread.
struct SharedDecode::Interest {
    ~Interest() { decode->cancelled = true; }

    std::shared_ptr<Decode> decode;
};

// With the mutex held.
static std::shared_ptr<SharedDecode::Interest> findInterest(const QString &path)
{
    const auto interest = registry().wanted.value(path).lock();
    return interest && interest->decode->version == FileVersion(path) ? interest : nullptr;
}

SharedDecode SharedDecode::of(const QString &file)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    Registry &all = registry();
    const std::lock_guard lock(all.mutex);
    SharedDecode shared;
    shared.interest = findInterest(path);
    all.early.reset();
    if (shared.interest)
        return shared;

    for (auto entry = all.wanted.begin(); entry != all.wanted.end();)
        entry = entry->expired() ? all.wanted.erase(entry) : std::next(entry);
    const auto decode = std::make_shared<Decode>(path);
    shared.interest = std::make_shared<Interest>();
    shared.interest->decode = decode;
    all.wanted.insert(path, shared.interest);
    std::thread(runDecode, decode).detach();
    all.running.push_back(decode.get());
    return shared;
}

QString SharedDecode::message() const
{
    return isFinished() ? interest->decode->message : QString();
}

bool SharedDecode::isUnderWay(const QString &path)
{
    const std::lock_guard lock(registry().mutex);
    return findInterest(QFileInfo(path).absoluteFilePath()) != nullptr;
}

void SharedDecode::dropEarly()
{
    std::unique_lock lock(registry().mutex);
    registry().early.reset();
    lock.unlock();
    waitForCancelled();
}

void SharedDecode::startEarly(const QString &path)
{
    // Qt takes the first thread that it meets for the main one.
    QThread::currentThread();
    // The others are not shown as images, or need the fonts of the application object.
    const uint kind = FileTypeManager::instance()->typeOf(path);
    const uint excluded = FileTypeManager::VideoOrAudio | FileTypeManager::Svg | FileTypeManager::Text
        | FileTypeManager::Archive | FileTypeManager::PostScript;
    const bool metafile = QStringList{ "emf", "emz", "wmf", "wmz" }.contains(QFileInfo(path).suffix().toLower());
    if (!(kind & FileTypeManager::Image) || (kind & excluded) || metafile || !QFileInfo(path).isFile())
        return;
    const SharedDecode shared = of(path);
    const std::lock_guard lock(registry().mutex);
    registry().early = shared.interest;
    qAddPostRoutine(dropEarly);
}

void SharedDecode::waitForCancelled()
{
    Registry &all = registry();
    std::unique_lock lock(all.mutex);
    all.changed.wait(lock, [&] {
        return std::none_of(
            all.running.begin(), all.running.end(), [](const Decode *decode) { return decode->cancelled.load(); });
    });
}

bool SharedDecode::isFinished() const
{
    return interest && interest->decode->finished;
}

int SharedDecode::wait(Bitmap &bitmap, ZovFileInfo &info, const std::atomic<bool> *stop) const
{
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
