/*
 * Gets from a slideshow file, or from a list with folders in it, to a running show.
 * startSlideshowFile reads the file through openSlideshowFile, has expandFolderEntries replace the
 * folders by their pictures and then creates the window. Both steps hand their disk work to
 * askDisk or askDiskForMany with copies of what it needs. They change the caller's options only
 * when an answer has come.
 */
#include "tools/slideshow/slideshowlaunch.h"

#include "core/knownformats.h"
#include "disk/folderwalk.h"
#include "tools/slideshow/slideshow.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSet>

static bool isShown(const QString &name)
{
    static const QSet<QString> extensions
        = { "jpg", "jpe", "jpeg", "psd", "gif", "png", "bmp", "tif", "tiff", "ppm", "pgm", "pbm", "pnm", "pcx", "iff",
              "lbm", "tga", "dpx", "webp", "psp", "pspimage", "heic", "heif", "avif", "jxl", "jp2", "svg", "svgz" };
    const int dot = name.lastIndexOf('.');
    // The extension is compared in lower case and without its dot, so "A.JPG" is found as "jpg".
    return isCameraRawFile(name) || (dot >= 0 && extensions.contains(name.mid(dot + 1).toLower()));
}

static QStringList collectImages(const QString &folder, const std::atomic<bool> &stop)
{
    QStringList images;
    FolderWalk().read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            if (!entry.facts.isDir && isShown(entry.name))
                images += path + entry.name;
        }
        return !stop;
    });
    return images;
}

bool expandFolderEntries(SlideshowOptions &options)
{
    const QString text = QCoreApplication::translate("Slideshow", "Looking for pictures...");
    const auto files = askDiskForMany(text, [entries = options.files](LongWork &work) {
        QStringList files;
        for (const QString &file : entries) {
            // Only entries that end with "/" are looked up. Others pass unchecked, so a missing
            // picture stays in the list.
            if (file.endsWith('/') && QFileInfo(file).isDir())
                files += collectImages(file, work.stop);
            else
                files += file;
        }
        return files;
    });
    if (files)
        options.files = *files;
    return files.has_value();
}

bool openSlideshowFile(QWidget *parent, const QString &path, SlideshowOptions &options)
{
    const auto read = askDisk([path, options] {
        std::pair<bool, SlideshowOptions> answer(false, options);
        answer.first = readSlideshowFile(path, answer.second);
        return answer;
    });
    // No answer says nothing about the file, so there is no message.
    if (!read)
        return false;
    if (read->first) {
        options = read->second;
        return true;
    }
    showMessage(parent, QCoreApplication::translate("Slideshow", "Slideshow"),
        QCoreApplication::translate("Slideshow", "The file is no slideshow, or it can't be read:") + '\n' + path);
    return false;
}

bool startSlideshowFile(const QString &path)
{
    SlideshowOptions options;
    if (!openSlideshowFile(nullptr, path, options))
        return false;
    if (expandFolderEntries(options))
        new Slideshow(options, nullptr);
    // Tells that the file was read, also when the user gave up on the folders and no window opens.
    return true;
}
