#include "disk/sidefiles/sortfile.h"

#include "platform/wholefile.h"

#include <QFileInfo>
#include <QTextStream>

static const char heading[] = "Lumora sort";

QStringList readSortFile(const QString &folder)
{
    QFile file(folder + sortFileName);
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    QTextStream in(&file);
    in.setCodec("UTF-8");
    QStringList names;
    if (in.readLine() != heading)
        return names;
    while (!in.atEnd())
        names.append(in.readLine());
    return names;
}

bool saveSortFile(const QString &folder, const QStringList &names)
{
    QByteArray text = QByteArray(heading) + '\n';
    for (const QString &name : names) {
        if (!name.contains('\n'))
            text += name.toUtf8() + '\n';
    }
    // A link that came with the folder must not lead the write elsewhere.
    const QString path = folder + sortFileName;
    return !QFileInfo(path).isSymLink() && platform::writeWholeFile(path, platform::WriteAs::ownFile(), text);
}
