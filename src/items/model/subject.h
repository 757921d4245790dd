// What a command works on, as its user sees it: the selected files of a list, or the picture of a
// viewer with all that was done to it. The window or list makes it; a command asks it for what it
// needs, and never looks for "the file" by itself. A value; GUI thread.
#pragma once

#include "image/picturesource.h"
#include "items/model/itemselection.h"

#include <QCoreApplication>

class Subject {
    Q_DECLARE_TR_FUNCTIONS(Subject)

public:
    enum Place { Nothing, Nowhere, OnDisk, InArchive };
    enum Need { AnyFile, SingleFile, FileOnDisk, SeveralFilesOnDisk };

    Subject() = default;
    // `current` is the file in a list's preview, and `page` the page that this shows.
    explicit Subject(const ItemSelection &files, const QString &current = QString(), int page = -1);
    // A name without "/" is that of a picture in no file, as a capture is. `changed`: the file doesn't hold what is
    // shown.
    Subject(const QString &path, int page, bool changed, const Bitmap &shown, const ZovFileInfo &info);

    Place place() const { return where; }
    bool isChanged() const { return changed; }

    // Files that hold what the user sees. Entries of an archive are extracted; a picture without a file, or with
    // unsaved changes, is stored aside. These copies stay until the program ends: other programs may read them late.
    // Empty when there is none, or when the user has stopped it.
    QStringList filesToRead() const;
    // To make new pictures of them: the shown page of a document, with all that was done to it. The paths are those of
    // filesToRead().
    PictureSources pictures() const;
    // Only one: the current, else the first. It may be in no file.
    PictureSource picture() const;
    // As they were stored last.
    QStringList storedFiles() const { return files.localFilePaths(); }

    // Why a command can't work with it, for the tool tip; empty when it can.
    QString lacks(Need need) const;

private:
    QString storeAside() const;

    ItemSelection files;
    QString name;
    QString current; // the one of the files that has the page
    int page = -1;
    Bitmap shown;
    ZovFileInfo info; // of the file that it came from
    Place where = Nothing;
    bool changed = false;
};
