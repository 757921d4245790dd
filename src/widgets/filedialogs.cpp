#include "widgets/filedialogs.h"

#include "core/formatlists.h"
#include "core/pathparts.h"
#include "widgets/diskanswer.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QPointer>
#include <QScreen>
#include <QSplitter>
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

QString chooseSaveFile(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix,
    const std::function<bool(const QString &path)> &mayTake)
{
    const QPointer<QFileDialog> dialog
        = new QFileDialog(parent, title, answeringPlace(folderOfPath(startPath)), "*." + suffix);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(suffix);
    dialog->setOption(QFileDialog::DontConfirmOverwrite, bool(mayTake));
    dialog->selectFile(fileNameOfPath(startPath));
    QString path;
    while (dialog && path.isEmpty() && dialog->exec() == QDialog::Accepted && dialog) {
        path = dialog->selectedFiles().value(0);
        if (mayTake && !mayTake(path))
            path.clear();
    }
    delete dialog;
    return path;
}

void makeRoomInFileDialog(QFileDialog *dialog)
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
}
