#include "libzov/core/filereplacement.h"

#include "libzov/core/resultlook.h"
#include "libzov/core/savefile.h"
#include "libzov/core/zov.h"
#include "platform/fileidentity.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

ZovFileReplacement::ZovFileReplacement(const char *targetPath, const platform::WriteAs &as)
    : target(as.placeOf(targetPath ? targetPath : ""))
    , as(as)
{
}

ZovFileReplacement::~ZovFileReplacement()
{
    if (handle)
        std::fclose(handle);
}

int ZovFileReplacement::open()
{
    if (handle)
        return ZOV_OK;
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    const bool refused = exists ? !S_ISREG(old.st_mode) || access(target.c_str(), W_OK) != 0 : errno == ELOOP;
    if (target.empty() || refused || !pending.create(target, platform::hasFileIdentity(target.c_str()) ? 0600 : 0666))
        return ZOV_CANNOT_CREATE;

    const int descriptor = fcntl(pending.descriptor(), F_DUPFD_CLOEXEC, 0);
    handle = fdopen(descriptor, "w+b");
    if (!handle)
        close(descriptor);
    return handle ? ZOV_OK : ZOV_CANNOT_CREATE;
}

int ZovFileReplacement::commitSamePicture()
{
    ZOV_FILEINFO before = {}, after = {};
    bool same = true;
    if (handle && std::fflush(handle) == 0 && zovGetFileInformation(target.c_str(), -1, 0, &before) == 0) {
        same = zovGetFileInformation(temporaryPath(), before.formatIndex, 0, &after) == 0 && after.width == before.width
            && after.height == before.height && after.imageCount == before.imageCount;
    }
    zovFreeFileInformation(&before);
    zovFreeFileInformation(&after);
    return same ? commit() : ZOV_CORRUPT;
}

int ZovFileReplacement::commitPicture(const ZovWrittenPicture &written, bool mustOpen)
{
    // A file without a name is the caller's, who knows what it is for.
    const bool replaces = !platform::isNamelessFile(target) && access(target.c_str(), F_OK) == 0;
    if (handle && (mustOpen || replaces) && std::fflush(handle) == 0 && !zovIsWholeResult(temporaryPath(), written))
        return ZOV_RESULT_UNREADABLE;
    return commit();
}

int ZovFileReplacement::commit()
{
    if (!handle || std::fflush(handle) != 0 || std::ferror(handle))
        return ZOV_WRITE_ERROR;
    if (std::fclose(std::exchange(handle, nullptr)) != 0)
        return ZOV_WRITE_ERROR;
    if (access(target.c_str(), F_OK) == 0) {
        platform::inheritFileIdentity(pending.descriptor(), target.c_str());
        // A power cut must find either the old bytes or the new ones.
        if (!pending.sync())
            return ZOV_WRITE_ERROR;
    }
    switch (pending.publish(as)) {
    case platform::PendingFile::Done:
        return ZOV_OK;
    case platform::PendingFile::WriteFailed:
        return ZOV_WRITE_ERROR;
    case platform::PendingFile::NameTaken:
        return ZOV_NAME_TAKEN;
    default:
        return ZOV_CANNOT_CREATE;
    }
}
