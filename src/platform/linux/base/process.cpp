#include "platform/process.h"

#include "platform/linux/base/filenamecodec.h"
#include "platform/linux/base/ownmodule.h"
#include "platform/linux/wayland/entrypoints.h"
#include "platform/memory.h"

#include <QCoreApplication>
#include <QFile>
#include <QGuiApplication>
#include <QSharedMemory>

#include <cerrno>
#include <clocale>
#include <csignal>
#include <langinfo.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

// Local sockets lie in the temporary folder, and their whole path has room for 107 bytes.
constexpr int maxTemporaryPath = 60;

static bool makePrivateFolder(const QByteArray &path)
{
    mkdir(path.constData(), 0700);
    struct stat status;
    if (lstat(path.constData(), &status) != 0 || !S_ISDIR(status.st_mode) || status.st_uid != geteuid())
        return false;
    return (status.st_mode & 0777) == 0700 || chmod(path.constData(), 0700) == 0;
}

static void usePrivateTemporaryFolder()
{
    const QByteArray name = "/lumora-" + QByteArray::number(geteuid());
    QByteArray base = qgetenv("TMPDIR");
    while (base.endsWith('/'))
        base.chop(1);
    if (base.endsWith(name))
        base.chop(name.size());
    if (!base.startsWith('/') || base.size() + name.size() > maxTemporaryPath || access(base.constData(), W_OK) != 0)
        base = "/tmp";

    QByteArray folder = base + name;
    if (!makePrivateFolder(folder)) {
        folder += "-XXXXXX";
        if (!mkdtemp(folder.data()))
            return;
    }
    qputenv("TMPDIR", folder);
}

static const char platformVariable[] = "QT_QPA_PLATFORM";
static const QByteArray platformOfUser = qgetenv(platformVariable);

// Qt takes the first that works. By itself it would prefer X11 on some Wayland desktops, where a scaled screen shows a
// small picture of the window, enlarged.
static QByteArray platformsToTry()
{
    QByteArray platforms = platformOfUser;
    if (platforms.isEmpty())
        platforms = !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") ? "wayland;xcb"
            : !qEnvironmentVariableIsEmpty("DISPLAY")               ? "xcb"
                                                                    : "";
    if (platforms != "wayland" && !platforms.startsWith("wayland;"))
        return platforms;
    // Ours is Qt's with sharper windows and with logouts that ask about unsaved pictures, as on X11.
    if (const auto ownPlatform
        = platform::waylandModuleFunction<decltype(registerWaylandPlatform)>("registerWaylandPlatform"))
        return platforms.replace(0, int(qstrlen("wayland")), ownPlatform());
    return platformOfUser.isEmpty() ? "xcb;wayland" : platforms;
}

void platform::prepareProcess()
{
    keepSomeFreeMemory();
    usePrivateTemporaryFolder();
    QTextCodec::setCodecForLocale(new FileNameCodec); // Qt owns its codecs
    // Sent when somebody opens a file in the instant in which isBeingWritten() holds its lease.
    signal(SIGIO, SIG_IGN);
    qputenv(platformVariable, platformsToTry());
    // The entry in the desktop's menu, from which it takes a window's name and icon.
    QGuiApplication::setDesktopFileName("vistoria");
    // Otherwise the first window loads the OpenGL driver, in case an OpenGL widget is put into it.
    QCoreApplication::setAttribute(Qt::AA_ForceRasterWidgets);
}

void platform::finishPreparation()
{
    // Programs that we start choose for themselves.
    platformOfUser.isEmpty() ? qunsetenv(platformVariable) : qputenv(platformVariable, platformOfUser);
    setlocale(LC_NUMERIC, "C");
    // libarchive hands out only those names that the locale's character set can spell.
    if (qstrcmp(nl_langinfo(CODESET), "UTF-8") != 0)
        setlocale(LC_CTYPE, "C.UTF-8");
}

QString platform::userName()
{
    passwd entry, *found = nullptr;
    char texts[4096];
    if (getpwuid_r(geteuid(), &entry, texts, sizeof texts, &found) == 0 && found)
        return QString::fromUtf8(found->pw_name);
    return qEnvironmentVariable("USER");
}

bool platform::isProcessRunning(qint64 processId)
{
    if (processId <= 0 || (kill(pid_t(processId), 0) != 0 && errno != EPERM))
        return false;
    // One that has ended remains known while a thread of it waits for a dead server.
    QFile status(QString("/proc/%1/stat").arg(processId));
    return !status.open(QIODevice::ReadOnly) || !status.readAll().contains(") Z ");
}

void platform::clearStaleSharedMemory(const QString &key)
{
    // The last one to detach removes the block.
    QSharedMemory block(key);
    if (block.attach())
        block.detach();
}

QString platform::systemName()
{
    return "Linux";
}
