#include "views/files/dropitems.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemselection.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/wholefile.h"
#include "views/files/myfiledialog.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QFileInfo>
#include <QNetworkAccessManager>
#include <QNetworkReply>

#include <numeric>

// The list shows the file as soon as it is there, so nobody waits for a slow server.
static void downloadInto(const QUrl &url, const QString &folder)
{
    const PathParts name('/' + url.path(QUrl::FullyDecoded).section('/', -1));
    if (name.extension.isEmpty() || name.fileName().contains(QChar()))
        return;

    auto *network = new QNetworkAccessManager(QCoreApplication::instance());
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    request.setTransferTimeout();
    QNetworkReply *reply = network->get(request);
    QObject::connect(reply, &QNetworkReply::finished, network, [=] {
        network->deleteLater();
        if (reply->error())
            return;
        const QString path = folder + AppSettings::instance()->makeCopyName(folder, name.baseName, name.extension);
        if (!platform::writeWholeFile(path, platform::WriteAs::newFile(), reply->readAll())) {
            showNotice(QApplication::activeWindow(), MyFileDialog::tr("Error"),
                MyFileDialog::tr("The file \"%1\" could not be written.").arg(path));
        }
    });
}

static QString copyTarget(QString path, const QString &folder)
{
    if (path.endsWith('/'))
        path.chop(1);
    const PathParts parts(path);
    if (QFileInfo(path).isDir() || platform::samePath(parts.folder, folder)) {
        const QString name = path.mid(parts.folder.size());
        const int dot = parts.extension.isEmpty() ? name.size() : name.lastIndexOf('.');
        return folder + AppSettings::instance()->makeCopyName(folder, name.left(dot), name.mid(dot));
    }
    return folder;
}

// Whatever name a picture gets, its companions get theirs after it.
static QStringList copyTargets(const QStringList &paths, const QString &folder)
{
    QVector<int> order(paths.size());
    std::iota(order.begin(), order.end(), 0);
    const auto leadsBefore = [&](int one, int other) {
        const auto rank = [&](int i) { return 2 * isCameraRawFile(paths[i]) + hasSideFiles(paths[i]); };
        return rank(one) > rank(other);
    };
    std::stable_sort(order.begin(), order.end(), leadsBefore);

    QHash<QString, QString> targets;
    CompanionFinder finder;
    for (int i : qAsConst(order)) {
        if (targets.contains(paths[i]))
            continue;
        const QString target = copyTarget(paths[i], folder), name = fileNameOfPath(paths[i]);
        targets.insert(paths[i], target);
        if (target == folder || !hasSideFiles(name))
            continue;
        for (const QString &companion : finder.companions(folderOfPath(paths[i]), name)) {
            const QString path = folderOfPath(paths[i]) + companion;
            if (!targets.contains(path))
                targets.insert(path, folder + companionNameFor(companion, name, fileNameOfPath(target)));
        }
    }
    QStringList inOrder;
    for (const QString &path : paths)
        inOrder.append(targets.value(path));
    return inOrder;
}

bool mayMoveFolders(QWidget *parent, const ItemSelection &selection, const QString &target)
{
    const auto folders = askDisk([paths = selection.filePaths()] {
        QStringList names;
        for (const QString &path : paths) {
            if (QFileInfo(path).isDir())
                names.append(fileNameOfPath(platform::withoutLastSlash(path)));
        }
        return names;
    });
    if (!folders || folders->isEmpty())
        return bool(folders);
    const QString names = folders->mid(0, 5).join("\", \"") + (folders->size() > 5 ? "\", \"..." : "");
    const QString text = MyFileDialog::tr("Do you want to move \"%1\" into the folder \"%2\"?")
                             .arg(names, fileNameOfPath(platform::withoutLastSlash(target)));
    return DlgMessage::confirm(parent, MyFileDialog::tr("Move"), text, DlgMessage::MoveFolder) != QMessageBox::Cancel;
}

void dropItemsIntoFolder(QWidget *parent, const ItemSelection &selection, const QString &target, DropOperation action)
{
    const QString folder = platform::withLastSlash(target);
    if (target.isEmpty() || !askForFacts(folder) || (!selection.isEmpty() && !askForFacts(selection.filePath(0))))
        return; // a disk doesn't answer
    // A move finds them by itself.
    const ItemSelection items = action == DropMoves ? selection : MyFileDialog::withSidecars(selection, false);

    ItemSelection local = items;
    local.clear();
    for (int i = 0; i < items.size(); ++i) {
        if (items.url(i).isEmpty())
            local.append(items[i]);
        else
            downloadInto(items.url(i), folder);
    }

    MyFileDialog operation(parent);
    if (action == DropMoves) {
        operation.moveFiles(local, folder, true);
        return;
    }
    const auto targets
        = askDiskForMany(QString(), [=, paths = local.filePaths()](LongWork &) { return copyTargets(paths, folder); });
    operation.copyFilesAs(local, targets.value_or(QStringList()));
}
