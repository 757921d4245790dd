#include "widgets/filedialogs.h"

#include "core/filenames.h"
#include "core/formatlists.h"
#include "core/pathparts.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QScreen>
#include <QSettings>
#include <QSplitter>
#include <QStandardPaths>
#include <QTreeView>

static QString readableFilesFilter()
{
    QMap<QString, int> formats;
    return QCoreApplication::translate("Misc", "All Files") + " (*);;" + writeFormatsFilter(formats, false);
}

QString chooseOpenFile(QWidget *parent, const QString &title, const QString &start, const QString &filter)
{
    return QFileDialog::getOpenFileName(parent, title, answeringPlace(start), filter);
}

QString openImageFilter(QWidget *parent, const QString &folder)
{
    return chooseOpenFile(parent, QCoreApplication::translate("Misc", "Open Image"), folder, readableFilesFilter());
}

QStringList openImages(QWidget *parent, const QString &folder)
{
    return QFileDialog::getOpenFileNames(
        parent, QCoreApplication::translate("Misc", "Open Image(s)"), answeringPlace(folder), readableFilesFilter());
}

QString chooseDirectory(QWidget *parent, const QString &startFolder)
{
    static QString lastChosen;
    lastChosen = QDir::fromNativeSeparators(
        QFileDialog::getExistingDirectory(parent, QCoreApplication::translate("Misc", "Choose a directory"),
            answeringPlace(startFolder.isEmpty() ? lastChosen : startFolder)));
    return lastChosen;
}

QFileDialog *newSaveDialog(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix)
{
    auto *dialog = new QFileDialog(parent, title, answeringPlace(folderOfPath(startPath)), "*." + suffix);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(suffix);
    dialog->setOption(QFileDialog::DontConfirmOverwrite);
    dialog->selectFile(fileNameOfPath(startPath));
    return dialog;
}

QString choosePath(const QPointer<QFileDialog> &dialog)
{
    while (dialog && dialog->exec() == QDialog::Accepted && dialog) {
        const auto path = askDisk([chosen = dialog->selectedFiles().value(0)] {
            return QFileInfo(folderOfPath(chosen)).isDir() ? pathOnDisk(chosen) : QString();
        });
        if (!path || !dialog)
            continue;
        if (!path->isEmpty())
            return *path;
        showMessage(dialog->parentWidget(), dialog->windowTitle(),
            QCoreApplication::translate("BrowserWindow", "This folder doesn't exist!"));
    }
    return QString();
}

QString chooseSaveFile(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix)
{
    const QPointer<QFileDialog> dialog = newSaveDialog(parent, title, startPath, suffix);
    QString path;
    do
        path = choosePath(dialog);
    while (!path.isEmpty() && !mayReplace(parent, title, path));
    delete dialog;
    return path;
}

// Qt's dialog would wait for those on a disk that doesn't answer.
static QList<QUrl> usualPlaces()
{
    const auto existing = askDiskBriefly([] {
        QList<QUrl> places;
        for (auto location :
            { QStandardPaths::DesktopLocation, QStandardPaths::PicturesLocation, QStandardPaths::DocumentsLocation }) {
            if (const QString folder = QStandardPaths::writableLocation(location); QFileInfo(folder).isDir())
                places.append(QUrl::fromLocalFile(folder));
        }
        // Disks, cards and sticks, as the desktops' own dialogs have them. A share may not answer.
        for (const platform::Volume &volume : platform::volumes()) {
            const QString folder = QDir::cleanPath(volume.root);
            const bool isHere
                = volume.kind != platform::VolumeKind::network && volume.kind != platform::VolumeKind::unknown;
            if (isHere && !QDir(folder).isRoot() && QFileInfo(folder).isDir())
                places.append(QUrl::fromLocalFile(folder));
        }
        return places;
    });
    return existing.value_or(QList<QUrl>());
}

void improveFileDialog(QFileDialog *dialog)
{
    const auto *details = dialog->findChild<QTreeView *>("treeView");
    auto *splitter = dialog->findChild<QSplitter *>();
    if (!details || !splitter)
        return;
    details->header()->setStretchLastSection(false);
    details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    details->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    details->header()->setResizeContentsPrecision(0); // the visible rows: a folder may hold 50,000

    const int line = dialog->fontMetrics().height();
    const QSize wanted = (QSize(56, 34) * line).boundedTo(dialog->screen()->availableSize() * 0.9);
    dialog->resize(dialog->size().expandedTo(wanted));
    splitter->setSizes({ 10 * line, 44 * line });

    QList<QUrl> places = dialog->sidebarUrls();
    QStringList added;
    for (const QUrl &place : usualPlaces()) {
        if (places.contains(place))
            continue;
        places.append(place);
        added.append(place.toString());
    }
    if (added.isEmpty())
        return;
    dialog->setSidebarUrls(places);
    // Qt has stored them by then. The next dialog would wait for one whose disk has died since.
    QObject::connect(dialog, &QObject::destroyed, [added] {
        QSettings qt(QSettings::UserScope, "QtProject");
        QStringList stored = qt.value("FileDialog/shortcuts").toStringList();
        for (const QString &place : added)
            stored.removeAll(place);
        qt.setValue("FileDialog/shortcuts", stored);
    });
}
