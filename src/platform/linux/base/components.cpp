#include "platform/components.h"

#include <QDir>
#include <QMutex>
#include <QProcess>
#include <QSet>
#include <QStandardPaths>

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

// The build writes them from openedLibraries in CMake.
static const struct {
    const char *name, *file;
} systemLibraries[] = {
#include "openedlibraries.inc"
};

static const struct {
    const char *name, *program;
} systemPrograms[] = {
    { "exiftool", "exiftool" },
    { "ffmpeg", "ffmpeg" },
    { "firefox", "firefox" },
    { "firefox-esr", "firefox-esr" },
    { "gs", "gs" },
    { "guetzli", "guetzli" },
    { "guetzli_windows_x86-64", "guetzli" },
    { "rsvg-convert", "rsvg-convert" },
    { "xdg-email", "xdg-email" },
};

static QString withoutWindowsEnding(const QString &name)
{
    const bool cut = name.endsWith(".dll", Qt::CaseInsensitive) || name.endsWith(".exe", Qt::CaseInsensitive);
    return cut ? name.chopped(4) : name;
}

// People bring their add-on folders along from Windows.
static bool isNativeFile(const QString &path)
{
    if (!QFileInfo(path).isFile())
        return false;
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(2) != "MZ";
}

bool platform::isSafeToRun(const QString &file)
{
    const QString real = QFileInfo(file).canonicalFilePath(), folder = QFileInfo(real).path();
    static const QString ownFolder = QFileInfo("/proc/self/exe").canonicalPath();
    if (real.isEmpty() || folder == ownFolder)
        return !real.isEmpty();
    const auto isOurs = [](const QString &path) {
        struct stat entry;
        return stat(QFile::encodeName(path).constData(), &entry) == 0
            && (entry.st_uid == geteuid() || entry.st_uid == 0) && !(entry.st_mode & S_IWOTH);
    };
    if (isOurs(real) && isOurs(folder))
        return true;
    static QMutex mutex;
    static QSet<QString> named;
    const QMutexLocker locker(&mutex);
    if (!named.contains(real))
        qWarning("%s is not used: others can replace it.", qUtf8Printable(real));
    named.insert(real);
    return false;
}

static QString findInFolder(const QString &folder, const QStringList &names, bool executable)
{
    // Asked for a dozen codecs at every start, and mostly about a folder that isn't there.
    if (folder.isEmpty() || access(QFile::encodeName(folder).constData(), F_OK) != 0)
        return {};
    for (const QString &name : names) {
        for (const QString &spelling : { name, name.toLower() }) {
            const QString path = QDir(folder).absoluteFilePath(spelling);
            if (isNativeFile(path) && (!executable || QFileInfo(path).isExecutable()) && platform::isSafeToRun(path))
                return path;
        }
    }
    return {};
}

// Where the dynamic linker looks.
static QByteArrayList libraryFolders()
{
    QByteArrayList folders = { "/usr/local/lib" };
    void *self = dlopen(nullptr, RTLD_LAZY);
    Dl_serinfo size;
    if (dlinfo(self, RTLD_DI_SERINFOSIZE, &size) != 0)
        return folders;
    std::vector<Dl_serinfo> room(size.dls_size / sizeof size + 1, size);
    if (dlinfo(self, RTLD_DI_SERINFO, room.data()) != 0)
        return folders;
    const Dl_serpath *paths = room.front().dls_serpath;
    for (unsigned i = 0; i < size.dls_cnt; ++i)
        folders.insert(folders.size() - 1, paths[i].dls_name);
    return folders;
}

static bool isInstalled(const QByteArray &file)
{
    static const QByteArrayList folders = libraryFolders();
    return std::any_of(folders.begin(), folders.end(),
        [&file](const QByteArray &folder) { return access((folder + '/' + file).constData(), R_OK) == 0; });
}

// Folders relative to the current one are passed over: that may be anybody's folder of pictures.
static QString findOnSearchPath(const char *program)
{
    for (const QByteArray &folder : qgetenv("PATH").split(':')) {
        const QByteArray path = folder + '/' + program;
        if (folder.startsWith('/') && access(path.constData(), X_OK) == 0
            && QFileInfo(QFile::decodeName(path)).isFile())
            return QFile::decodeName(path);
    }
    return {};
}

QString platform::findProgram(const QString &folder, const QString &name)
{
    const QString stem = withoutWindowsEnding(name);
    if (const QString own = findInFolder(folder, { stem }, true); !own.isEmpty())
        return own;
    const QString key = stem.section('/', -1).toLower();
    for (const auto &known : systemPrograms) {
        if (key == QLatin1String(known.name))
            return findOnSearchPath(known.program);
    }
    return {};
}

QString platform::libraryFile(const QString &name)
{
    for (const auto &known : systemLibraries) {
        if (!name.compare(QLatin1String(known.name), Qt::CaseInsensitive))
            return known.file;
    }
    return {};
}

QString platform::findLibrary(const QString &folder, const QString &name)
{
    if (name.contains(".so.")) {
        if (const QString own = findInFolder(folder, { name }, false); !own.isEmpty())
            return own;
        return isInstalled(name.toLatin1()) ? name : QString();
    }
    const QString stem = withoutWindowsEnding(name);
    if (const QString own = findInFolder(folder, { stem + ".so", "lib" + stem + ".so" }, false); !own.isEmpty())
        return own;
    const QString file = libraryFile(stem.startsWith("lib", Qt::CaseInsensitive) ? stem.mid(3) : stem);
    return !file.isEmpty() && isInstalled(file.toLatin1()) ? file : QString();
}

bool platform::startProgram(const QString &program, const QStringList &arguments, const QString &folder)
{
    return !program.isEmpty() && QProcess::startDetached(program, arguments, folder);
}

int platform::runProgram(const QString &program, const QStringList &arguments, int timeoutMs)
{
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.setProgram(program);
    process.setArguments(arguments);
    // One that is missing must fail to start.
    if (!QStandardPaths::findExecutable(program).isEmpty())
        endWithParent(&process);
    process.start();
    if (!process.waitForFinished(timeoutMs)) {
        process.kill();
        process.waitForFinished();
        return -1;
    }
    return process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
}

void platform::endWithParent(QProcess *process, bool asByKeyboard)
{
    // setpriv asks the kernel for the signal and then becomes the program.
    const QString setpriv = findOnSearchPath("setpriv");
    if (setpriv.isEmpty() || process->program() == setpriv)
        return;
    process->setArguments(
        QStringList{ "--pdeathsig", asByKeyboard ? "INT" : "TERM", "--", process->program() } + process->arguments());
    process->setProgram(setpriv);
}

QStringList platform::splitArguments(const QString &text)
{
    QStringList arguments;
    bool quoted = false, inArgument = false;
    for (const QChar character : text) {
        if (character.isSpace() && !quoted) {
            inArgument = false;
            continue;
        }
        if (!inArgument)
            arguments.append(QString());
        inArgument = true;
        if (character == '"')
            quoted = !quoted;
        else
            arguments.last() += character;
    }
    return arguments;
}

QStringList platform::moduleFilters()
{
    return { "*.so", "*.so.*" };
}
