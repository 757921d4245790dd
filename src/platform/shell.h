// What the desktop does with files and knows of them. GUI thread, unless a function says otherwise.
#pragma once

#include <QIcon>
#include <QImage>
#include <QStringList>
#include <QVector>

class QWidget;

namespace platform {

// True when all were moved; `done` (may be null) tells it for each. Any thread.
bool moveToTrash(const QStringList &paths, QVector<bool> *done);

// The verbs are "open" and "edit".
bool openWithVerb(const QString &path, const QString &verb);

// Opens the folder with the file selected.
bool showInFileManager(const QString &path);

bool showProperties(const QStringList &paths, QWidget *parent);
void showDesktopMenu(const QStringList &paths, const QPoint &globalPos, QWidget *parent);
bool hasHandlerFor(const QString &mimeType);

struct Application {
    QString id, name;
    QIcon icon;
};

// The installed ones for files of such a name, the user's choice first, without this program. Never reads the file.
QVector<Application> otherApplicationsFor(const QString &path);
bool openWithApplication(const QString &id, const QStringList &paths);

// The name that the desktop shows for a program, or empty.
QString programDescription(const QString &program);

// The file-dialog pattern that finds programs, and where most of them lie.
QString programFilter();
QString programFolder();

// "JPEG image", in the user's language, by the file's name. Any thread.
QString typeName(const QString &path);

// Programs and starters bring an icon along. To name it, the file is read. Any thread.
bool mayHaveOwnIcon(const QString &path);
QString ownIcon(const QString &path);

// Null when the desktop has none. "file,index" names a picture of an icon file.
QPixmap fileIcon(const QString &path, int width, int height);
// By the file's name, unless it has an icon of its own.
QPixmap typeIcon(const QString &path, const QString &ownIcon, int width, int height);

// The same icon: its name and the theme's picture file. False when there is none.
bool defaultIcon(const QString &path, const QString &ownIcon, QString *text, QString *file, QIcon *icon);

// The desktop's own thumbnail; null when it has none and can make none. Any thread.
QImage systemThumbnail(const QString &path, const QSize &size);

} // namespace platform
