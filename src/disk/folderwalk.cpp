/*
 * Walks a folder tree and hands the entries of each folder to a visitor. readFolder claims a
 * folder through enter, lists it, lets arrange filter and sort it, and goes down through
 * readSubfolders. Links wait in a queue until the real folders are done, unless parents come last.
 * Once the visitor returns false, ended stops every level of the recursion.
 */
#include "disk/folderwalk.h"

#include "core/filetypemanager.h"
#include "platform/lastslash.h"
#include "platform/text.h"

#include <QFileInfo>

#include <algorithm>

bool FolderWalk::read(const QString &folder, const Visitor &visit)
{
    // The set of entered folders is kept on purpose, unlike these two.
    ended = false;
    links.clear();
    const bool readable = readFolder(folder, visit);
    // A linked folder may add further links to the queue while it is read.
    while (!ended && !links.isEmpty())
        readFolder(links.takeFirst(), visit);
    return readable && !ended;
}

bool FolderWalk::readFolder(const QString &folder, const Visitor &visit)
{
    if (folder.isEmpty())
        return false;
    const QString path = platform::withLastSlash(folder);
    Entries entries;
    // A folder that was read before, or is passed over, is no failure.
    if (!enter(path))
        return true;
    if (!platform::listFolder(path, &entries))
        return false;
    arrange(entries);

    if (!parentsLast && !visit(path, entries))
        ended = true;
    if (!ended && recursive)
        readSubfolders(path, entries, visit);
    // The entries were listed before the subfolders were visited, so changes made down there don't
    // show in them.
    if (!ended && parentsLast && !visit(path, entries))
        ended = true;
    return true;
}

bool FolderWalk::enter(const QString &folder)
{
    const QString canonical = QFileInfo(folder).canonicalFilePath();
    // A system tree is entered only while nothing else has been.
    if (entered.contains(canonical) || (!entered.isEmpty() && platform::isSystemTree(canonical)))
        return false;
    entered.insert(canonical);
    return true;
}

void FolderWalk::arrange(Entries &entries) const
{
    if (hidden == LeaveOut) {
        const auto isHidden = [](const platform::FolderEntry &entry) { return entry.facts.isHidden; };
        entries.erase(std::remove_if(entries.begin(), entries.end(), isHidden), entries.end());
    }
    if (!sorted)
        return;
    std::sort(entries.begin(), entries.end(), [](const platform::FolderEntry &a, const platform::FolderEntry &b) {
        const int order = platform::compareNames(a.name, b.name);
        // Names that compare as equal still get a definite order.
        return order ? order < 0 : a.name < b.name;
    });
    // A stable sort keeps equal entries in the order of their names.
    if (order)
        std::stable_sort(entries.begin(), entries.end(), order);
}

void FolderWalk::readSubfolders(const QString &folder, const Entries &entries, const Visitor &visit)
{
    // Real folders first, those elsewhere in the tree too: the catalog knows the files by these paths.
    for (const bool linked : { false, true }) {
        for (const platform::FolderEntry &entry : entries) {
            const platform::FileFacts &facts = entry.facts;
            if (!facts.isDir || facts.isSymLink != linked || (facts.isHidden && hidden != ListAndEnter))
                continue;
            // With parentsLast a link can't wait, as its target has to come before this folder.
            if (linked && !parentsLast)
                links.append(folder + entry.name);
            else
                readFolder(folder + entry.name, visit);
            if (ended)
                return;
        }
    }
}

QStringList imageFilesInFolder(const QString &folder, bool recursive, const std::function<bool()> &stopped)
{
    const FileTypeManager *types = FileTypeManager::instance();
    QStringList files;
    FolderWalk walk;
    walk.recursive = recursive;
    walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        for (const platform::FolderEntry &entry : entries) {
            if (entry.facts.isFile && types->typeOf(entry.name) == FileTypeManager::Image)
                files.append(path + entry.name);
        }
        // Asked once per folder, after its images were added; a stopped walk still returns what it
        // has found.
        return !stopped || !stopped();
    });
    return files;
}
