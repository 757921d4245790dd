// The slow parts of the dialog for multi-page files: making its thumbnails, and writing the file.
#pragma once

#include "image/savesettings.h"
#include "platform/writeas.h"
#include "tools/create/creationprocess.h"
#include "tools/create/filelistmodel.h"

#include <optional>

class LoadMultiPageProcess : public CreationProcess {
    Q_OBJECT

public:
    // Makes thumbnails for the entries that have none. With `allPages`, a file's entry becomes one for each of its
    // pages.
    LoadMultiPageProcess(const QList<PageEntry> &entries, bool allPages);

    QList<PageEntry> pages;
    int reducedFiles = 0; // documents that come with their first page alone

protected:
    void run() override;

private:
    QList<PageEntry> pagesOf(const PageEntry &entry, bool *isReduced) const;

    const QList<PageEntry> entries;
    const bool allPages;
};

// What a document would lose if the new file took its place; nothing when none of the pages comes from it.
std::optional<uint> lossesOfSource(
    const QString &path, const QList<PageEntry> &pages, int formatIndex, const SaveSettings &saveSettings);

// The target changes only when all pages are in the new file.
class CreateMultiPageProcess : public CreationProcess {
    Q_OBJECT

public:
    CreateMultiPageProcess(const QList<PageEntry> &pages, const QString &path, const platform::WriteAs &as,
        int formatIndex, const SaveSettings &saveSettings);

    bool isDone() const { return done; }

protected:
    void run() override;

private:
    bool addPage(void *writer, const PageEntry &page);

    const QList<PageEntry> pages;
    const QString path;
    const platform::WriteAs as;
    const int formatIndex;
    const SaveSettings saveSettings;
    bool done = false;
};
