#include "views/files/dlgfilereplace.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "disk/samecontent.h"
#include "image/loadoptions.h"
#include "image/loadparams.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/fileoperation.h"
#include "platform/paths.h"
#include "ui_dlgfilereplace.h"
#include "views/files/filenamevalidator.h"
#include "views/picture/linkedviews.h"
#include "views/picture/mybitmapview.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QPointer>

static const char geometryKey[] = "FileReplace/geometry";

static MyBitmapView *addView(MyBitmapWidget *host)
{
    auto *view = new MyBitmapView(host);
    host->setView(view);
    view->setZoomFilters(0, -1);
    view->bestFit();
    return view;
}

DlgFileReplace::DlgFileReplace(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgFileReplace)
{
    ui->setupUi(this);
    connect(ui->pbCancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui->pbRename, &QPushButton::clicked, this, [this] { finish(Rename); });
    connect(ui->pbReplace, &QPushButton::clicked, this, [this] { finish(Overwrite); });
    connect(ui->pbReplaceAll, &QPushButton::clicked, this, [this] { finish(OverwriteAll); });
    connect(ui->pbSkip, &QPushButton::clicked, this, [this] { finish(Skip); });
    connect(ui->pbSkipAll, &QPushButton::clicked, this, [this] { finish(SkipAll); });
    connect(ui->pbDelete1, &QPushButton::clicked, this, [this] { onDelete(destinationPath); });
    connect(ui->pbDelete2, &QPushButton::clicked, this, [this] { onDelete(sourcePath); });

    MyBitmapView *view = addView(ui->preview1);
    setTabOrder(ui->tbZoom4, addView(ui->preview2));
    connect(ui->tbZoom1, &QToolButton::clicked, view, &MyBitmapView::zoomOut);
    connect(ui->tbZoom2, &QToolButton::clicked, view, &MyBitmapView::zoomIn);
    connect(ui->tbZoom3, &QToolButton::clicked, view, &MyBitmapView::zoom100);
    connect(ui->tbZoom4, &QToolButton::clicked, view, &MyBitmapView::bestFit);

    for (QLineEdit *field : { ui->leNewName, ui->leNewExt }) {
        field->setValidator(new FilenameValidator(true, QString(), field));
        connect(field, &QLineEdit::textChanged, this, [this] {
            ui->pbRename->setEnabled(!QStringList{ "", ".", ".." }.contains(newName()));
        });
    }
    ui->leNewExt->setMaximumWidth(5 * ui->leNewExt->fontMetrics().horizontalAdvance('X') + 8);
    ui->pbSkip->setFocus();
}

DlgFileReplace::~DlgFileReplace()
{
    *closed = true;
}

static void showFile(const QString &path, const platform::FileFacts &file, MyBitmapView *view, MyLabel *folder,
    QLabel *dimensions, QLabel *info)
{
    LoadParams params(QString(), -1, 0);
    LoadOptions::instance()->prepareLoadParams(QString(), &params.zovParams, -1, true, true);
    if (file.isFile && view->load(path, params)) {
        const QSize size = view->imageSize();
        const int bits = view->bitmap().bytesPerPixel() * 8;
        dimensions->setText(QString("%1x%2x%3").arg(size.width()).arg(size.height()).arg(bits));
    }
    folder->setText(PathParts(TemporaryFileList::instance()->originOf(path)).folder);
    if (!file.exists)
        return;
    const bool inBytes = MyThumbSettings::instance()->view.sizeInBytes;
    const QString size = inBytes ? QLocale().toString(file.size) : formatFileSize(file.size);
    info->setText(size + " - " + QDateTime::fromMSecsSinceEpoch(file.modified).toString());
}

DlgFileReplace::Answer DlgFileReplace::askOnce(const QString &source, QString &destination)
{
    const QPointer<DlgFileReplace> dialog = new DlgFileReplace(QApplication::activeWindow());
    const Answer answer = dialog->ask(source, destination);
    delete dialog;
    return answer;
}

static QString freeNameFor(const QString &path)
{
    const PathParts taken(path);
    return AppSettings::instance()->makeCopyName(taken.folder, taken.baseName, taken.extension);
}

DlgFileReplace::Answer DlgFileReplace::ask(const QString &source, QString &destination)
{
    const QPointer<DlgFileReplace> self = this;
    const auto found = askDisk([source, taken = destination] {
        return Files{ platform::readFileFacts(source), platform::readFileFacts(taken),
            platform::samePath(source, taken), freeNameFor(taken) };
    });
    if (!found || !self)
        return CancelAll;
    if (found->source.isDir || found->destination.isDir)
        return askAboutFolder(destination, found->source.isDir && found->destination.isDir);

    sourcePath = source;
    destinationPath = destination;
    restoreDialogSize(this, AppSettings::instance()->settings().value(geometryKey).toByteArray());
    showFile(destination, found->destination, ui->preview1->view(), ui->lFolder1, ui->lDim1, ui->lInfo1);
    showFile(source, found->source, ui->preview2->view(), ui->lFolder2, ui->lDim2, ui->lInfo2);
    compare(*found);
    proposeName(found->freeName);
    // Reached by two paths, one file looks like two equal ones.
    for (QPushButton *button : { ui->pbDelete1, ui->pbDelete2 })
        button->setEnabled(!found->areOne);
    if (TemporaryFileList::instance()->holds(source))
        ui->pbDelete2->setEnabled(false); // it would only go from the temporary folder
    // Each picture first finds its own fit.
    QTimer::singleShot(500, this, [this] { linkViews(ui->preview1->view(), ui->preview2->view()); });

    const bool accepted = exec() == Accepted;
    if (!self)
        return CancelAll;
    AppSettings::instance()->settings().setValue(geometryKey, saveGeometry());
    if (accepted && answer == Rename)
        destination = PathParts(destination).folder + newName();
    return accepted ? answer : CancelAll;
}

DlgFileReplace::Answer DlgFileReplace::askAboutFolder(const QString &destination, bool canMerge)
{
    const QString text = canMerge
        ? tr("There is already a folder \"%1\". Do you want to merge the two?\n\nYou are asked before a file in it is "
             "replaced.")
        : tr("\"%1\" is a folder in one place and a file in the other. Neither can replace the other.");
    const QPointer<QMessageBox> box = newMessageBox(
        parentWidget(), tr("Folder conflict"), text.arg(destination), QMessageBox::Question, QMessageBox::Abort);
    box->setDefaultButton(QMessageBox::Abort);
    const QAbstractButton *skip = box->addButton(tr("Skip"), QMessageBox::ActionRole);
    const QAbstractButton *merge = canMerge ? box->addButton(tr("Merge"), QMessageBox::ActionRole) : nullptr;
    box->exec();
    const QAbstractButton *chosen = box ? box->clickedButton() : nullptr;
    const Answer choice = !chosen ? CancelAll : chosen == skip ? Skip : chosen == merge ? Overwrite : CancelAll;
    delete box;
    return choice;
}

// Green: the same content. Orange: only the same size and date.
void DlgFileReplace::compare(const Files &files)
{
    if (!files.source.isFile || !files.destination.isFile || files.source.size != files.destination.size) {
        ui->tbState->setIcon(namedIcon("state-r.png"));
        return;
    }
    const char *const otherwise = files.source.modified == files.destination.modified ? "state-o.png" : "state-r.png";
    askDiskAside(
        nullptr, this, 0,
        [first = sourcePath, second = destinationPath, giveUp = closed] { return sameContent(first, second, *giveUp); },
        [=](bool same, bool) { ui->tbState->setIcon(namedIcon(same ? "state-g.png" : otherwise)); });
}

void DlgFileReplace::proposeName(QString name)
{
    const QString extension = PathParts(destinationPath).extension;
    if (!extension.isEmpty())
        name.chop(extension.size() + 1);
    ui->leNewName->setText(name);
    ui->leNewExt->setText(extension);
}

QString DlgFileReplace::newName() const
{
    const QString extension = ui->leNewExt->text();
    return ui->leNewName->text() + (extension.isEmpty() ? extension : '.' + extension);
}

void DlgFileReplace::finish(Answer chosen)
{
    answer = chosen;
    accept();
}

void DlgFileReplace::onDelete(const QString &path)
{
    const bool toTrash = AppSettings::instance()->useRecycleBin;
    const QString question = toTrash ? tr("Move this file to the trash?") : tr("Delete this file for good?");
    if (!confirmWarning(this, tr("Delete file"), question + '\n' + path, toTrash ? QMessageBox::Yes : QMessageBox::No))
        return;
    if (!deleteFile(path, toTrash, false)) {
        showNotice(this, tr("Delete file"), tr("The file could not be deleted."));
    } else if (path == sourcePath) {
        finish(Skip);
    } else {
        proposeName(fileNameOfPath(path)); // which is free now
        finish(Rename);
    }
}

bool DlgFileReplace::deleteFile(const QString &path, bool toRecycleBin, bool isFolder)
{
    FileOperation::File file(path, isFolder);
    return FileOperation::deleteFiles({ &file }, toRecycleBin);
}

#include "moc_dlgfilereplace.cpp"
