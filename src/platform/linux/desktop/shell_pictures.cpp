#include "platform/shell.h"

#include "platform/components.h"
#include "platform/linux/desktop/desktopentry.h"
#include "platform/paths.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDirIterator>
#include <QImageReader>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>

// A bare window manager names no icon theme; one that is installed is better than none.
static QIcon themeIcon(const QString &name)
{
    [[maybe_unused]] static const bool hasFallback = [] {
        if (QIcon::themeName().isEmpty() || QIcon::themeName() == "hicolor")
            QIcon::setThemeName("breeze");
        return true;
    }();
    return name.startsWith('/') ? QIcon(name) : QIcon::fromTheme(name);
}

bool platform::mayHaveOwnIcon(const QString &path)
{
    return path.endsWith(".desktop") || mimeTypeByName(path).isDefault();
}

QString platform::ownIcon(const QString &path)
{
    const QFileInfo file(path);
    if (!mayHaveOwnIcon(path) || !file.isFile())
        return {};
    if (file.suffix() == "desktop")
        return DesktopEntry::read(path).icon;
    return file.isExecutable() ? applicationOf(path).icon : QString();
}

static QString iconNameOf(const QString &path, const QString &own)
{
    const QMimeType type = platform::mimeTypeByName(path);
    for (const QString &name : { own, type.iconName(), type.genericIconName(), QString("unknown") }) {
        if (!name.isEmpty() && !themeIcon(name).isNull())
            return name;
    }
    return {};
}

static QImage pictureOfIconFile(const QString &file, int index)
{
    QImageReader reader(file, "ico");
    return reader.jumpToImage(index) ? reader.read() : QImage();
}

static int iconSize(const QString &path, int width, int height)
{
    const int side = path.endsWith(".url", Qt::CaseInsensitive) ? 16 : qMin(width, height);
    return side >= 256 ? 256 : side >= 48 ? 48 : side >= 32 ? 32 : 16;
}

QPixmap platform::fileIcon(const QString &path, int width, int height)
{
    QString file = path;
    static const QRegularExpression withIndex(R"(^(.+),(-?\d+)$)");
    if (const auto match = withIndex.match(path); match.hasMatch() && !QFileInfo::exists(path)) {
        file = match.captured(1);
        const QImage picture = pictureOfIconFile(file, match.captured(2).toInt());
        const int size = iconSize(path, width, height);
        if (!picture.isNull())
            return QPixmap::fromImage(picture.scaled(size, size, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    }
    return typeIcon(file, ownIcon(file), width, height);
}

QPixmap platform::typeIcon(const QString &path, const QString &ownIcon, int width, int height)
{
    const int size = iconSize(path, width, height);
    const QString name = iconNameOf(path, ownIcon);
    return name.isEmpty() ? QPixmap() : themeIcon(name).pixmap(size);
}

static QString themeFileOf(const QString &name)
{
    if (name.startsWith('/'))
        return name;
    static QHash<QString, QString> found;
    if (found.contains(name))
        return found[name];
    for (const QString &theme : { QIcon::themeName(), QIcon::fallbackThemeName(), QString("hicolor") }) {
        for (const QString &folder : QIcon::themeSearchPaths()) {
            QDirIterator files(
                folder + '/' + theme, { name + ".svg", name + ".png" }, QDir::Files, QDirIterator::Subdirectories);
            if (!theme.isEmpty() && files.hasNext())
                return found[name] = files.next();
        }
    }
    return found[name];
}

bool platform::defaultIcon(const QString &path, const QString &ownIcon, QString *text, QString *file, QIcon *icon)
{
    const QString name = iconNameOf(path, ownIcon);
    const QString picture = name.isEmpty() ? name : themeFileOf(name);
    if (picture.isEmpty())
        return false;
    if (text)
        *text = name;
    if (file)
        *file = picture;
    if (icon)
        *icon = themeIcon(name);
    return true;
}

static QImage cachedThumbnail(const QString &cache, const QFileInfo &file, const QByteArray &address, int side)
{
    const QString name = QCryptographicHash::hash(address, QCryptographicHash::Md5).toHex() + ".png";
    const QStringList sizes = side > 128 ? QStringList{ "large/", "normal/" } : QStringList{ "normal/", "large/" };
    for (const QString &size : sizes) {
        const QImage picture(cache + size + name, "png");
        if (!picture.isNull() && picture.text("Thumb::MTime").toLongLong() == file.lastModified().toSecsSinceEpoch())
            return picture;
    }
    return {};
}

static QHash<QString, QStringList> thumbnailersByType()
{
    QHash<QString, QStringList> commands;
    for (const QString &folder : QStandardPaths::locateAll(
             QStandardPaths::GenericDataLocation, "thumbnailers", QStandardPaths::LocateDirectory)) {
        for (QDirIterator files(folder, { "*.thumbnailer" }, QDir::Files); files.hasNext();) {
            const auto keys = platform::readKeyGroup(files.next(), "Thumbnailer Entry");
            for (const QString &type : platform::splitKeyList(keys["MimeType"])) {
                if (!commands.contains(type))
                    commands.insert(type, platform::splitCommand(keys["Exec"]));
            }
        }
    }
    return commands;
}

static QImage runThumbnailer(const QString &path, const QByteArray &address, int side)
{
    static const auto thumbnailers = thumbnailersByType();
    const QStringList command = thumbnailers.value(platform::mimeTypeByName(path).name());
    if (command.isEmpty())
        return {};
    const QTemporaryDir folder;
    if (!folder.isValid())
        return {};
    const QString output = folder.filePath("thumbnail.png");
    const QHash<QChar, QString> codes
        = { { 'i', path }, { 'u', address }, { 'o', output }, { 's', QString::number(side) }, { '%', "%" } };

    // In one pass: a "%" in the file's name is no code.
    QStringList arguments;
    for (const QString &word : command.mid(1)) {
        QString argument;
        for (int i = 0; i < word.size(); ++i)
            argument += word[i] == '%' && i + 1 < word.size() ? codes.value(word[++i]) : QString(word[i]);
        arguments.append(argument);
    }
    constexpr int timeoutMs = 10000;
    return platform::runProgram(command.first(), arguments, timeoutMs) == 0 ? QImage(output) : QImage();
}

QImage platform::systemThumbnail(const QString &path, const QSize &size)
{
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/";
    const QFileInfo file(path);
    if (!file.isFile() || pathBelow(file.absoluteFilePath(), cache))
        return {};
    const QByteArray address = QUrl::fromLocalFile(file.absoluteFilePath()).toEncoded();
    const int side = qMax(size.width(), size.height());
    const QImage cached = cachedThumbnail(cache, file, address, side);
    return cached.isNull() ? runThumbnailer(file.absoluteFilePath(), address, side) : cached;
}
