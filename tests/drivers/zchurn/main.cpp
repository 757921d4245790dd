// The other program on the user's machine: it adds, renames, moves, cuts short and deletes files and
// folders at random. No name is used twice, so a name stands for one file. One line of input makes it
// pause, the next go on; it ends with its input.
//
//     zchurn MODELS FOLDER SEED     new files are copies of those in MODELS; FOLDER must be empty
#include <QDir>
#include <QDirIterator>
#include <QRandomGenerator>
#include <QThread>

#include <cstdio>
#include <poll.h>
#include <unistd.h>

namespace {

class Churn {
public:
    Churn(const QString &modelFolder, const QString &root, quint32 seed)
        : models(QDir(modelFolder).entryInfoList(QDir::Files))
        , root(root)
        , random(seed)
    {
    }

    void fill();
    void changeSomething();

private:
    static constexpr int usualFiles = 150, usualFolders = 6;

    void look();
    QString oneOf(const QStringList &paths) { return paths.at(random.bounded(paths.size())); }
    QString newPath(const QString &folder) { return folder + "/n" + QString::number(++serial); }
    QString anyFolder() { return oneOf(folders + QStringList(root)); }
    void addFile();
    void changeFile(const QString &file);
    void changeFolder(const QString &folder);

    const QFileInfoList models;
    const QString root;
    QRandomGenerator random;
    int serial = 0;
    QStringList files, folders;
};

void Churn::look()
{
    files.clear();
    folders.clear();
    for (QDirIterator entry(root, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         entry.hasNext();) {
        const QString path = entry.next();
        (entry.fileInfo().isDir() ? folders : files).append(path);
    }
}

void Churn::fill()
{
    for (look(); folders.size() < usualFolders; look())
        QDir().mkdir(newPath(anyFolder()));
    for (int count = files.size(); count < usualFiles; ++count)
        addFile();
}

// In two halves, so that now and then it is read before it is whole.
void Churn::addFile()
{
    const QFileInfo &model = models.at(random.bounded(models.size()));
    QFile source(model.filePath()), target(newPath(anyFolder()) + '.' + model.suffix());
    if (!source.open(QIODevice::ReadOnly) || !target.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        return;
    target.write(source.read(source.size() / 2));
    QThread::usleep(random.bounded(1000));
    target.write(source.readAll());
}

void Churn::changeFile(const QString &file)
{
    const QFileInfo info(file);
    switch (random.bounded(8)) {
    case 0:
        if (QFile existing(file); existing.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
            existing.resize(random.bounded(int(existing.size()) + 1));
        break;
    case 1:
    case 2:
        QDir().rename(file, newPath(info.path()) + '.' + info.suffix());
        break;
    case 3:
        QDir().rename(file, newPath(anyFolder()) + '.' + info.suffix());
        break;
    default:
        QFile::remove(file);
    }
}

void Churn::changeFolder(const QString &folder)
{
    if (random.bounded(3) == 0)
        QDir(folder).removeRecursively();
    else
        QDir().rename(folder, newPath(anyFolder()));
}

void Churn::changeSomething()
{
    look();
    if (folders.size() < usualFolders)
        QDir().mkdir(newPath(anyFolder()));
    else if (random.bounded(100) == 0)
        changeFolder(oneOf(folders));
    else if (random.bounded(usualFiles * 2) >= files.size())
        addFile();
    else
        changeFile(oneOf(files));
}

constexpr int pauseMs = 20;

void say(const char *line)
{
    puts(line);
    fflush(stdout);
}

bool hasInput(int waitMs)
{
    pollfd input = { STDIN_FILENO, POLLIN, 0 };
    return poll(&input, 1, waitMs) > 0;
}

// Unbuffered, or hasInput would miss the next one.
bool skipLine()
{
    for (char letter; read(STDIN_FILENO, &letter, 1) == 1;) {
        if (letter == '\n')
            return true;
    }
    return false;
}

} // namespace

int main(int argc, char **argv)
{
    if (argc != 4 || QDir(argv[1]).isEmpty(QDir::Files) || !QDir(argv[2]).exists() || !QDir(argv[2]).isEmpty()) {
        fprintf(stderr, "usage: zchurn MODELS EMPTY_FOLDER SEED\n");
        return 2;
    }
    Churn churn(argv[1], argv[2], QByteArray(argv[3]).toUInt());
    churn.fill();
    say("filled");
    do {
        while (!hasInput(pauseMs))
            churn.changeSomething();
        say("paused");
    } while (skipLine() && skipLine());
    return 0;
}
