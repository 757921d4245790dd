#include "core/autocorrectmanager.h"

#include "core/appsettings.h"
#include "platform/wholefile.h"

#include <QSettings>
#include <QTextStream>

static const char delimiterKey[] = "AutoCorrect/delimiter";

AutoCorrectManager::AutoCorrectManager()
{
    load();
}

QString AutoCorrectManager::filePath()
{
    return AppSettings::instance()->userDataFolder() + "autocorrect.txt";
}

AutoCorrectManager::Table AutoCorrectManager::table() const
{
    QMutexLocker locker(&mutex);
    return entries;
}

void AutoCorrectManager::setEntries(const Table &pairs)
{
    QMutexLocker locker(&mutex);
    changed = true;
    for (auto pair = pairs.begin(); pair != pairs.end(); ++pair)
        entries.insert(pair.key().toLower(), pair.value());
}

void AutoCorrectManager::clear()
{
    QMutexLocker locker(&mutex);
    changed = true;
    entries.clear();
}

void AutoCorrectManager::setDelimiter(QChar delimiter)
{
    QMutexLocker locker(&mutex);
    changed = changed || delimiter != wordStart;
    wordStart = delimiter;
}

void AutoCorrectManager::load()
{
    QMutexLocker locker(&mutex);
    entries.clear();
    QFile file(filePath());
    if (file.open(QIODevice::ReadOnly)) {
        QTextStream in(&file);
        in.setCodec("UTF-8");
        for (QString line; in.readLineInto(&line);) {
            const int tab = line.indexOf('\t');
            if (tab >= 0 && !line.startsWith("!!"))
                entries.insert(line.left(tab).toLower(), line.mid(tab + 1));
        }
    }
    const QChar fallback = entries.isEmpty() ? QChar('/') : QChar();
    wordStart = AppSettings::instance()->openSettings()->value(delimiterKey, fallback).toChar();
}

bool AutoCorrectManager::save()
{
    QMutexLocker locker(&mutex);
    if (!changed)
        return true;
    AppSettings::instance()->openSettings()->setValue(delimiterKey, wordStart);

    QByteArray text = entries.isEmpty() ? "" : "\xEF\xBB\xBF";
    for (auto entry = entries.cbegin(); entry != entries.cend(); ++entry)
        text += entry.key().toUtf8() + '\t' + entry.value().toUtf8() + '\n';
    platform::WholeFile file(filePath());
    changed = !(file.open(QIODevice::WriteOnly | QIODevice::Text) && file.write(text) == text.size() && file.commit());
    return !changed;
}

#include "moc_autocorrectmanager.cpp"
