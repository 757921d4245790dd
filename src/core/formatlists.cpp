#include "core/formatlists.h"

#include "core/appsettings.h"
#include "core/pathparts.h"

#include <QComboBox>
#include <QSettings>

#include <cstring>

using FormatInfos = QVector<ZOV_FORMAT_INFO>;

static QStringList chosenFormats()
{
    return AppSettings::instance()->openSettings()->value("General/formats").toStringList();
}

static bool isOffered(const ZOV_FORMAT_INFO &info, const QStringList &chosen, bool writable)
{
    if (!writable)
        return info.status & ZOV_FORMAT_READABLE;
    return (info.status & ZOV_FORMAT_WRITABLE) && (chosen.isEmpty() || chosen.contains(QLatin1String(info.shortName)));
}

// What stands in front of a list of writable formats; nothing when the list is short anyway.
static FormatInfos leadingFormats(std::initializer_list<const char *> shortNames, const QStringList &chosen)
{
    FormatInfos infos;
    if (!chosen.isEmpty() && chosen.size() < 5)
        return infos;
    for (const char *name : shortNames) {
        ZOV_FORMAT_INFO info;
        if (zovDescribeFormat(zovGetFormatIndexByName(name), &info) == 0 && isOffered(info, chosen, true))
            infos.append(info);
    }
    return infos;
}

static bool sortsBefore(const ZOV_FORMAT_INFO &a, const ZOV_FORMAT_INFO &b)
{
    if (a.defaultExtension[0] && b.defaultExtension[0])
        return std::strcmp(a.defaultExtension, b.defaultExtension) < 0;
    if (a.defaultExtension[0] || b.defaultExtension[0])
        return a.defaultExtension[0];
    return std::strcmp(a.description, b.description) < 0;
}

static FormatInfos sortedFormats(const QStringList &chosen, bool writable)
{
    FormatInfos infos;
    for (int index = 0, count = zovGetNumberOfFormats(); index < count; ++index) {
        ZOV_FORMAT_INFO info;
        if (zovDescribeFormat(index, &info) == 0 && isOffered(info, chosen, writable))
            infos.append(info);
    }
    std::stable_sort(infos.begin(), infos.end(), sortsBefore);
    return infos;
}

// "JPG - JPEG / JFIF (*.jpg *.jpeg)"
static QString entryText(const ZOV_FORMAT_INFO &info, bool withExtensions)
{
    const QString extension = QString::fromLatin1(info.defaultExtension).toUpper();
    const QString label = (extension.isEmpty() ? QString() : extension + " - ") + QString::fromUtf8(info.description);
    if (!withExtensions)
        return label;

    QStringList patterns = QString::fromLatin1(info.extensions).split(',', Qt::SkipEmptyParts).mid(0, 10);
    for (QString &pattern : patterns)
        pattern.prepend("*.");
    return extension.isEmpty() ? label + patterns.join(' ') : label + " (" + patterns.join(' ') + ')';
}

static QVector<FormatEntry> entriesOf(const FormatInfos &infos, bool withExtensions)
{
    QVector<FormatEntry> entries;
    for (const ZOV_FORMAT_INFO &info : infos)
        entries.append({ entryText(info, withExtensions), info.formatIndex });
    return entries;
}

QString writeFormatsFilter(QMap<QString, int> &map, bool writable)
{
    const QStringList chosen = chosenFormats();
    FormatInfos infos = sortedFormats(chosen, writable);
    // The everyday formats stand at the head as well.
    if (writable)
        infos = leadingFormats({ "bmp", "jpeg", "png", "tiff", "webp" }, chosen) + infos;
    QStringList texts;
    for (const FormatEntry &entry : entriesOf(infos, true)) {
        texts.append(entry.text);
        map.insert(entry.text, entry.formatIndex);
    }
    return texts.join(";;");
}

QVector<FormatEntry> formatFilterList(bool mostUsedFirst)
{
    const QStringList chosen = chosenFormats();
    FormatInfos leading;
    if (mostUsedFirst)
        leading = leadingFormats({ "heic", "jpeg", "jp2", "jpegxl", "png", "tiff", "webp" }, chosen);

    FormatInfos infos = leading;
    for (const ZOV_FORMAT_INFO &info : sortedFormats(chosen, true)) {
        const auto isSame = [&](const ZOV_FORMAT_INFO &other) { return other.formatIndex == info.formatIndex; };
        if (std::none_of(leading.begin(), leading.end(), isSame))
            infos.append(info);
    }
    return entriesOf(infos, true);
}

QVector<FormatEntry> buildFormatList()
{
    return entriesOf(sortedFormats(chosenFormats(), true), false);
}

void fillSaveFormatCombo(QComboBox *combo)
{
    combo->clear();
    for (const FormatEntry &entry : buildFormatList())
        combo->addItem(entry.text, entry.formatIndex);
}

int currentFormatIndex(const QComboBox *combo)
{
    const QVariant format = combo->currentData();
    return format.isValid() ? format.toInt() : -1;
}

bool hasExtensionOf(const QString &path, int formatIndex)
{
    ZOV_FORMAT_INFO info;
    return zovDescribeFormat(formatIndex, &info) == 0
        && QString::fromLatin1(info.extensions)
               .split(',', Qt::SkipEmptyParts)
               .contains(PathParts(path).extension, Qt::CaseInsensitive);
}

bool selectFormatByName(QComboBox *combo, const QString &shortName)
{
    const int format = zovGetFormatIndexByName(shortName.toLatin1().constData());
    const int item = format < 0 ? -1 : combo->findData(format);
    if (item >= 0)
        combo->setCurrentIndex(item);
    return item >= 0;
}
