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

static bool readTable(AutoCorrectManager::Table &table)
{
    QFile file(AutoCorrectManager::filePath());
    if (!file.open(QIODevice::ReadOnly))
        return false;
    QTextStream in(&file);
    in.setCodec("UTF-8");
    for (QString line; in.readLineInto(&line);) {
        const int tab = line.indexOf('\t');
        if (tab >= 0 && !line.startsWith("!!"))
            table.insert(line.left(tab).toLower(), line.mid(tab + 1));
    }
    return true;
}

void AutoCorrectManager::load()
{
    QMutexLocker locker(&mutex);
    entries.clear();
    readTable(entries);
    storedEntries = entries;
    const QChar fallback = entries.isEmpty() ? QChar('/') : QChar();
    wordStart = storedWordStart = AppSettings::instance()->openSettings()->value(delimiterKey, fallback).toChar();
}

// Another instance may have written since: its words stay, but for those that were changed here.
void AutoCorrectManager::mergeWithFile()
{
    Table merged;
    if (!readTable(merged))
        return;
    for (auto known = storedEntries.cbegin(); known != storedEntries.cend(); ++known) {
        if (!entries.contains(known.key()))
            merged.remove(known.key());
    }
    for (auto entry = entries.cbegin(); entry != entries.cend(); ++entry) {
        const auto known = storedEntries.constFind(entry.key());
        if (known == storedEntries.cend() || *known != *entry)
            merged.insert(entry.key(), *entry);
    }
    entries = merged;
}

bool AutoCorrectManager::save()
{
    QMutexLocker locker(&mutex);
    if (!changed)
        return true;
    const auto settings = AppSettings::instance()->openSettings();
    if (wordStart != storedWordStart || !settings->contains(delimiterKey))
        settings->setValue(delimiterKey, wordStart);

    mergeWithFile();
    QByteArray text = entries.isEmpty() ? "" : "\xEF\xBB\xBF";
    for (auto entry = entries.cbegin(); entry != entries.cend(); ++entry)
        text += entry.key().toUtf8() + '\t' + entry.value().toUtf8() + '\n';
    platform::WholeFile file(filePath(), platform::WriteAs::ownFile());
    changed = !(file.open(QIODevice::WriteOnly | QIODevice::Text) && file.write(text) == text.size() && file.commit());
    if (!changed) {
        storedEntries = entries;
        storedWordStart = wordStart;
    }
    return !changed;
}

#include "moc_autocorrectmanager.cpp"
