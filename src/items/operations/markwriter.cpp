#include "items/operations/markwriter.h"

#include "core/displaytext.h"
#include "core/jobsettings.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/model/itemmodel.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/filewriters.h"
#include "metadata/writing/xmpfields.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QDeadlineTimer>

MarkWriter *MarkWriter::instance()
{
    static auto *const writer = [] {
        auto *created = new MarkWriter;
        created->moveToThread(qApp->thread());
        return created;
    }();
    return writer;
}

// A keyword that is added and then removed is removed, and the other way round.
static void mergeMarks(QVariantMap &marks, const QVariantMap &later)
{
    const auto change = [&](const QString &key, const QString &opposite) {
        QStringList list = marks.value(key).toStringList(), other = marks.value(opposite).toStringList();
        for (const QString &keyword : later.value(key).toStringList()) {
            other.removeAll(keyword);
            if (!list.contains(keyword))
                list.append(keyword);
        }
        marks[key] = list;
        marks[opposite] = other;
    };
    for (auto mark = later.begin(); mark != later.end(); ++mark) {
        if (mark.key() == addedKeywordsKey)
            change(addedKeywordsKey, removedKeywordsKey);
        else if (mark.key() == removedKeywordsKey)
            change(removedKeywordsKey, addedKeywordsKey);
        else if (mark.key() == renamedFacesKey)
            marks[mark.key()] = marks.value(mark.key()).toStringList() + mark->toStringList();
        else
            marks[mark.key()] = *mark;
    }
}

void MarkWriter::add(const QString &path, const Job &job)
{
    const QMutexLocker locker(&mutex);
    if (const auto same = waiting.find(path); same != waiting.end()) {
        mergeMarks(same->marks, job.marks);
        same->options.exportKeywords |= job.options.exportKeywords; // which the user may have asked for just once
        same->journals += job.journals;
        if (!job.description.isEmpty())
            same->description = job.description;
        return;
    }
    waiting.insert(path, job);
    order.append(path);
    if (!std::exchange(working, true))
        worker.start(withSettings([this] { work(); }));
}

static bool describeFile(const QString &path, const QString &text)
{
    DescriptionFile descriptions;
    if (text.isEmpty() || !descriptions.description(path).isEmpty())
        return true;
    descriptions.setDescription(path, text, MyThumbSettings::instance()->useUtf8ForDescription);
    return descriptions.save();
}

static WrittenFile writeJob(const QString &path, const MarkWriter::Job &job)
{
    QVariantMap keywords, others = job.marks;
    for (const QString &key : { QString(addedKeywordsKey), QString(removedKeywordsKey), QString(renamedFacesKey) }) {
        if (const QStringList list = others.take(key).toStringList(); !list.isEmpty())
            keywords[key] = list;
    }
    bool written = describeFile(path, job.description);
    if (!others.isEmpty()) {
        MetadataUpdateOptions options = job.options;
        options.exportFlags = MetadataUpdateOptions::ExportXmp; // that setting is for keywords
        written &= writeMarks(path, others, options) != Written::Failed;
    }
    if (!keywords.isEmpty())
        written &= writeCategories(path, keywords, job.options) != Written::Failed;
    const WrittenFile file(path, written ? Written::Marks : Written::Failed);
    if (written && !job.marks.isEmpty())
        noteMarksInFile(job.imageId, file.info, keywords.value(addedKeywordsKey).toStringList(), job.options);
    return file;
}

void MarkWriter::work()
{
    for (;;) {
        QString path;
        Job job;
        {
            const QMutexLocker locker(&mutex);
            if (order.isEmpty()) {
                working = false;
                idle.wakeAll();
                return;
            }
            path = order.takeFirst();
            job = waiting.take(path);
        }
        if (!mayBegin(path, givenUp))
            continue;
        const WrittenFile file = writeJob(path, job);
        const QMutexLocker locker(&mutex);
        const bool isFirst = results.isEmpty();
        results.append({ file, job.list });
        if (isFirst)
            QMetaObject::invokeMethod(this, &MarkWriter::deliver, Qt::QueuedConnection);
    }
}

void MarkWriter::deliver()
{
    QVector<Result> done;
    {
        const QMutexLocker locker(&mutex);
        done = std::exchange(results, {});
    }
    if (done.isEmpty())
        return;
    QVector<WrittenFile> files;
    QMap<QPointer<ItemModel>, QStringList> failed;
    for (const Result &result : qAsConst(done)) {
        files.append(result.file);
        // The same file may have been tried for an earlier rating, too.
        if (result.file.change == Written::Failed && !failed[result.list].contains(result.file.path))
            failed[result.list].append(result.file.path);
        emit fileWritten(result.file.path);
    }
    ItemModelManager::instance()->onFilesWritten(files);
    for (auto entry = failed.begin(); entry != failed.end(); ++entry) {
        if (entry.key())
            emit entry.key()->writeFailed(*entry);
        else // its window is closed
            showNotice(QApplication::activeWindow(), tr("Error"),
                tr("The change could not be written to %n file(s):", nullptr, entry->size()) + "\n\n"
                    + firstNames(*entry));
    }
}

bool MarkWriter::waitForWorker(int ms)
{
    const QDeadlineTimer deadline(ms);
    const QMutexLocker locker(&mutex);
    while (working && idle.wait(&mutex, deadline)) {}
    return !working;
}

void MarkWriter::finish()
{
    if (!waitForWorker(0)) {
        const auto countLeft = [this] {
            const QMutexLocker locker(&mutex);
            return order.size() + 1;
        };
        const int count = countLeft();
        // Also when the user gives up, the file that is being written becomes whole.
        runLongWork(tr("Writing ratings and categories into the files..."), [&](LongWork &progress) {
            constexpr int lookMs = 50;
            progress.count = count;
            while (!waitForWorker(lookMs)) {
                progress.done = count - countLeft();
                givenUp = progress.stop.load();
            }
        });
        givenUp = false;
    }
    deliver();
}

#include "moc_markwriter.cpp"
