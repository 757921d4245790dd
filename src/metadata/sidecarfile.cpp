#include "metadata/sidecarfile.h"

#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/metadataupdateoptions.h"

#include <QFileInfo>
#include <QMutex>

static const qint64 largestSidecar = 256 << 20;

namespace {

// Of all folders together: a name from another one is merely not found.
struct OddNames {
    QMutex mutex;
    QMultiHash<QString, QString> byLowerCase;
};

} // namespace

static OddNames &oddNames()
{
    // Never destroyed: workers may still load while the program ends.
    static auto *names = new OddNames;
    return *names;
}

int sidecarFlagIndex(const QString &extension)
{
    const QString lower = extension.toLower(), name = "a." + lower;
    if (lower == "jpeg" || lower == "jpg" || lower == "jif")
        return MetadataUpdateOptions::SidecarJpeg;
    if (lower == "png")
        return MetadataUpdateOptions::SidecarPng;
    if (isCameraRawFile(name))
        return MetadataUpdateOptions::SidecarRaw;
    const bool video = FileTypeManager::instance()->is(name, FileTypeManager::Video);
    return video ? MetadataUpdateOptions::SidecarVideo : MetadataUpdateOptions::SidecarOther;
}

QByteArray readXmpSidecar(const QString &sidecarPath)
{
    QFile file(sidecarPath);
    if (!QFileInfo(sidecarPath).isFile() || file.size() > largestSidecar || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray text = file.readAll();
    return text.startsWith("\xEF\xBB\xBF") ? text.mid(3) : text;
}

bool isSidecarOfAnother(const QByteArray &packet, const QString &fileName)
{
    const QByteArray attribute = "xmpMM:PreservedFileName=\"";
    const int position = packet.indexOf(attribute);
    const int start = position + attribute.size();
    const int end = position > 0 ? packet.indexOf('"', start) : -1;
    return end > 0 && QString::fromUtf8(packet.mid(start, end - start)).compare(fileName, Qt::CaseInsensitive);
}

static QStringList plainSpellings(const QString &stem)
{
    return { stem.toLower() + ".xmp", stem.toUpper() + ".xmp", stem.toUpper() + ".XMP" };
}

void noteSidecarName(const QString &fileName)
{
    if (!fileName.endsWith(QLatin1String(".xmp"), Qt::CaseInsensitive)
        || plainSpellings(fileName.chopped(4)).contains(fileName))
        return;
    const QString lower = fileName.toLower();
    QMutexLocker lock(&oddNames().mutex);
    if (!oddNames().byLowerCase.contains(lower, fileName))
        oddNames().byLowerCase.insert(lower, fileName);
}

QStringList sidecarSpellings(const QString &stem)
{
    QStringList names = QStringList{ stem + ".xmp", stem + ".XMP", stem + ".Xmp" } + plainSpellings(stem);
    QMutexLocker lock(&oddNames().mutex);
    names += oddNames().byLowerCase.values(stem.toLower() + ".xmp");
    lock.unlock();
    names.removeDuplicates();
    return names;
}
