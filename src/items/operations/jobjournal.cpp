#include "items/operations/jobjournal.h"

#include "core/appsettings.h"
#include "platform/wholefile.h"

#include <QDir>
#include <QUuid>

static std::unique_ptr<QLockFile> lockOf(const QString &journal)
{
    auto lock = std::make_unique<QLockFile>(journal + ".lock");
    lock->setStaleLockTime(0); // only its process counts
    return lock->tryLock() ? std::move(lock) : nullptr;
}

JobJournal::JobJournal(const QString &kind)
    : path(AppSettings::instance()->userDataFolder() + kind + '-' + QUuid::createUuid().toString(QUuid::Id128) + ".dat")
    , lock(lockOf(path))
{
}

JobJournal::~JobJournal()
{
    QFile::remove(path);
}

void JobJournal::write(const QByteArray &content)
{
    if (!lock || !platform::writeWholeFile(path, platform::WriteAs::ownFile(), content))
        QFile::remove(path);
}

QByteArray JobJournal::content() const
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

std::vector<std::unique_ptr<JobJournal>> JobJournal::leftBehind(const QString &kind)
{
    std::vector<std::unique_ptr<JobJournal>> journals;
    const QDir folder(AppSettings::instance()->userDataFolder());
    for (const QString &name : folder.entryList({ kind + "-*.dat" }, QDir::Files | QDir::Readable)) {
        if (auto lock = lockOf(folder.filePath(name))) {
            journals.emplace_back(new JobJournal);
            journals.back()->path = folder.filePath(name);
            journals.back()->lock = std::move(lock);
        }
    }
    return journals;
}
