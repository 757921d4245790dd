/*
 * Carries out one copy, move or link request by sending it down a chain of nodes that share one
 * CopyAttempt. A node settles the request itself or hands it to the next with passOn(), and the
 * result travels back up the same way. Checks come first, then links and renaming, and only what
 * is left gets copied block by block. Folders start their children's requests from within their
 * own, and a move removes its source after the nodes behind it have succeeded.
 */
#include "views/files/copier/copysteps.h"

#include "core/filenames.h"
#include "core/myfileattribute.h"
#include "core/pathparts.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/entrynames.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "views/files/copier/qtcopythread.h"

#include <QDir>

#include <filesystem>

namespace {

// The references point into the attempt, which must outlive the chain. The next node is not owned,
// and is null for the last one, which therefore must not call passOn().
class ChainNode {
public:
    ChainNode(CopyAttempt &attempt, ChainNode *next)
        : attempt(attempt)
        , request(attempt.request)
        , source(attempt.request.sourcePath)
        , destination(attempt.request.destinationPath)
        , next(next)
    {
    }
    virtual ~ChainNode() = default;
    virtual bool handle() = 0;

protected:
    bool passOn() { return next->handle(); }
    bool fail(QtFileCopier::Error error)
    {
        attempt.error = error;
        return false;
    }
    bool finishCanceled()
    {
        // Canceling needs no answer from the user, so the request counts as over. The error keeps
        // MoveNode from removing the source.
        attempt.error = QtFileCopier::Canceled;
        return true;
    }
    bool removeSource()
    {
        // A link to a folder is removed as a file: that takes the link and leaves the folder
        // behind it.
        const bool realFolder = request.isFolder && !QFileInfo(source).isSymLink();
        // What the user has left out stays, and its folder with it.
        if (realFolder && !QDir(source).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
            return finishCanceled();
        return (realFolder ? QDir().rmdir(source) : QFile::remove(source)) || fail(QtFileCopier::CannotRemoveSource);
    }
    bool linkTo(const QString &path) { return platform::createLink(path, destination, attempt.overwrite); }

    CopyAttempt &attempt;
    const CopyRequest &request;
    const QString &source;
    const QString &destination;

private:
    ChainNode *next;
};

struct CanceledNode : ChainNode {
    using ChainNode::ChainNode;

    // Each file brings its own description. The file that holds them stays with those that stay, and a copy of it
    // replaces none.
    bool isStillNeeded() const
    {
        // In a move the file is held back while its folder has other entries: with one picture
        // left out there are two names, and both stay. Once it is the only name left, it moves
        // like any other file. In a copy it is held back when the destination already has one.
        return !request.treeRoot.isEmpty()
            && fileNameOfPath(source).compare(descriptionFileName, Qt::CaseInsensitive) == 0
            && (request.isMove ? platform::entryNames(folderOfPath(source)).size() > 1 : isNameTaken(destination));
    }

    bool handle() override { return attempt.canceled || isStillNeeded() ? finishCanceled() : passOn(); }
};

struct SourceExistsNode : ChainNode {
    using ChainNode::ChainNode;
    bool handle() override
    {
        // A relative path would depend on the working directory of the process, so it counts as
        // missing.
        if (QDir::isRelativePath(source) || !isNameTaken(source))
            return fail(QtFileCopier::SourceMissing);
        return QDir::isRelativePath(destination) ? fail(QtFileCopier::DestinationPathMissing) : passOn();
    }
};

struct OverwriteNode : ChainNode {
    using ChainNode::ChainNode;
    bool arrive(bool replaces)
    {
        // This is the last point before the later nodes touch the destination. The callback hears
        // of files only, and whether one is being replaced.
        if (attempt.thread->beforeArrival && !request.isFolder)
            attempt.thread->beforeArrival(source, destination, replaces);
        return passOn();
    }

    bool handle() override
    {
        if (!isNameTaken(destination))
            return arrive(false);
        // Through a linked folder the two may be one file, which a move would then delete.
        const bool same = platform::samePath(source, destination);
        // When an earlier attempt has made the copy and failed only at removing the source, just
        // the removal is repeated. Otherwise the user would be asked about overwriting the copy
        // that was just made. A file must also pass isOutdated(), since either side may have
        // changed since then.
        const bool isCopied = attempt.removeFailed && !same;
        if (isCopied && (request.isFolder || !platform::isOutdated(destination, source, attempt.copied)))
            return removeSource();
        // Merging lets a folder through without permission to overwrite, but only onto a folder. A
        // file of that name still raises the question.
        if (!attempt.overwrite && !(attempt.merge && QFileInfo(destination).isDir()))
            return fail(QtFileCopier::DestinationExists);
        // With overwriting allowed, source and destination are still one entry. The request ends
        // as done before a later node can write to it or remove it.
        if (same) {
            attempt.thread->noteSameFile(attempt.id);
            return true;
        }
        return arrive(true);
    }
};

struct MakeLinksNode : ChainNode {
    using ChainNode::ChainNode;
    bool handle() override
    {
        if (!(request.flags & QtFileCopier::MakeLinks))
            return passOn();
        return linkTo(QFileInfo(source).absoluteFilePath()) || fail(QtFileCopier::CannotCreateLink);
    }
};

struct FollowLinksNode : ChainNode {
    using ChainNode::ChainNode;

    // A relative link to a place in the same tree leads to it in the new one.
    QString newTarget(const QFileInfo &link) const
    {
        // With the tree /a/tree, the link /a/tree/x/l and the text ../y/f, the place is
        // /a/tree/y/f, so the text is kept. The text ../../b leads to /a/b, outside the tree, and
        // is replaced by the absolute target. The added slashes keep /a/tree2 from passing as part
        // of /a/tree. A link that can't be read gives an empty text and also takes the absolute
        // target.
        std::error_code error;
        const QString text
            = QFile::decodeName(std::filesystem::read_symlink(QFile::encodeName(source).constData(), error).c_str());
        const QString place = QDir::cleanPath(link.absolutePath() + '/' + text);
        const bool stays = !request.treeRoot.isEmpty() && !text.isEmpty() && !text.startsWith('/')
            && (place + '/').startsWith(QDir::cleanPath(request.treeRoot) + '/');
        return stays ? text : link.symLinkTarget();
    }

    bool handle() override
    {
        const QFileInfo link(source);
        if (request.flags & QtFileCopier::FollowLinks || !link.isSymLink())
            return passOn();
        // A moved link is made anew and the old one removed. This must come before RenameNode,
        // since renaming would keep a relative text that may lead elsewhere from the new place.
        if (linkTo(newTarget(link)))
            return !request.isMove || removeSource();
        // Memory cards know no links. What lies behind one to a folder may be without end.
        return link.isFile() ? passOn() : fail(QtFileCopier::CannotCreateLink);
    }
};

struct RenameNode : ChainNode {
    using ChainNode::ChainNode;

    bool giveName() const
    {
        if (request.flags & QtFileCopier::SourceWillGo && platform::addName(source, destination, attempt.overwrite))
            return true;
        // Any other request has to leave its source in place, so it isn't renamed but goes on to
        // be copied.
        return (request.isMove || request.flags & QtFileCopier::SourceWillGo)
            && platform::renameEntry(source, destination, attempt.overwrite);
    }

    bool handle() override
    {
        // A failure here is no error. A rename can't cross file systems, for instance, and the
        // next nodes then copy and remove instead.
        if (!giveName())
            return passOn();
        // The contents have gone along with their folder, so the children's requests are closed
        // without running.
        for (int child : request.children)
            attempt.thread->finishWithoutCopy(child);
        // No blocks are copied on this path, so the whole size is reported in one step.
        if (!request.isFolder)
            attempt.thread->emitProgress(attempt.id, QFileInfo(destination).size());
        return true;
    }
};

struct MoveNode : ChainNode {
    using ChainNode::ChainNode;
    // Stands before the copying nodes but acts after them. An error that ended the request, such
    // as a cancel, comes back as true and leaves the source alone.
    bool handle() override { return passOn() && (attempt.error || !request.isMove || removeSource()); }
};

struct CopyDirNode : ChainNode {
    using ChainNode::ChainNode;
    bool handle() override
    {
        if (!request.isFolder)
            return passOn();
        const QFileInfo from(source), to(destination);
        if (!from.isDir())
            return fail(QtFileCopier::SourceIsFile);
        // The folder was listed as empty, and would be reported as copied.
        if (!from.isReadable())
            return fail(QtFileCopier::CannotOpenSource);
        if (!to.dir().exists())
            return fail(QtFileCopier::DestinationPathMissing);
        const bool merging = to.isDir();
        // A link to a folder is not merged into, as the files would land in the folder behind it.
        if (to.isSymLink() || !(merging || platform::createFolder(destination, request.isMove)))
            return fail(QtFileCopier::CannotCreateDestinationDirectory);

        // A private folder stays private. Any other takes what its new place gives, such as a shared group.
        if (!merging && !from.permission(QFile::ReadOther))
            QFile::setPermissions(destination, from.permissions() | QFile::WriteOwner);
        // Read before the children run, because moving files out changes the source folder's
        // times. Applied after them, because writing files changes the new folder's times. A
        // folder that was already there keeps its own.
        const MyFileAttribute original(source);
        for (int child : request.children)
            attempt.thread->processRequest(child);
        if (!merging)
            original.applyTo(destination, MyFileAttribute::Times);
        // A cancel during the children must show as this folder's error too, or MoveNode would go
        // on to remove the source.
        return !attempt.thread->isCanceled(attempt.id) || finishCanceled();
    }
};

struct CopyFileNode : ChainNode {
    using ChainNode::ChainNode;
    using FileCopy = platform::FileCopy;

    bool handle() override
    {
        if (request.isFolder)
            return fail(QtFileCopier::SourceIsDirectory);
        FileCopy copy;
        if (!copy.openSource(source))
            return fail(QtFileCopier::CannotOpenSource);

        const QFileInfo old(destination);
        // What is to be replaced is noted before any data is written, and handed to commit() at
        // the end.
        const bool replace = attempt.overwrite && isNameTaken(destination);
        const auto as = replace ? platform::WriteAs::thisFile(destination) : platform::WriteAs::newFile();
        const bool force = request.flags & QtFileCopier::Force;
        if (old.isDir())
            return fail(force ? QtFileCopier::CannotRemoveDestination : QtFileCopier::CannotOpenDestination);
        if (old.exists() && !old.isWritable() && !force)
            return fail(QtFileCopier::CannotOpenDestination);
        if (!copy.createTarget(destination, replace || request.isMove || request.flags & QtFileCopier::SourceWillGo))
            return fail(force && replace ? QtFileCopier::CannotRemoveDestination : QtFileCopier::CannotOpenDestination);
        return transfer(copy, as);
    }

    bool transfer(FileCopy &copy, const platform::WriteAs &as)
    {
        FileCopy::Result result = FileCopy::More;
        while (result == FileCopy::More) {
            // Asked before each block, so a cancel takes effect after one block at most and leaves
            // without commit().
            if (attempt.thread->isCanceled(attempt.id))
                return finishCanceled();
            result = copy.copyBlock();
            // The end is reported in any case, the blocks between only when the thread asks for
            // progress.
            if (result == FileCopy::Done || attempt.thread->isProgressRequested())
                attempt.thread->emitProgress(attempt.id, copy.bytesCopied());
        }
        // The result of commit() takes the place of Done, so the switch below handles its failures
        // like those of reading and writing.
        if (result == FileCopy::Done)
            result = copy.commit(as);

        switch (result) {
        case FileCopy::Done:
            return true;
        case FileCopy::ReadFailed:
            return fail(QtFileCopier::CannotReadSource);
        // This is the error that OverwriteNode gives, so a file that turns up during the copying
        // leads to the same question.
        case FileCopy::TargetExists:
            return fail(QtFileCopier::DestinationExists);
        case FileCopy::DiskFull:
            return fail(QtFileCopier::DiskFull);
        case FileCopy::TooLarge:
            return fail(QtFileCopier::FileTooLarge);
        case FileCopy::NameRefused:
            return fail(QtFileCopier::NameRefused);
        default:
            return fail(QtFileCopier::CannotWriteDestination);
        }
    }
};

} // namespace

bool runCopySteps(CopyAttempt &attempt)
{
    // Built from the end, since each node needs the address of the next. MoveNode has to stand
    // before both copying nodes to remove the source after either, and behind RenameNode, whose
    // success leaves nothing to remove.
    CopyFileNode copyFile(attempt, nullptr);
    CopyDirNode copyDir(attempt, &copyFile);
    MoveNode move(attempt, &copyDir);
    RenameNode rename(attempt, &move);
    FollowLinksNode followLinks(attempt, &rename);
    MakeLinksNode makeLinks(attempt, &followLinks);
    OverwriteNode overwrite(attempt, &makeLinks);
    SourceExistsNode sourceExists(attempt, &overwrite);
    return CanceledNode(attempt, &sourceExists).handle();
}
