/*
 * Shows one group at a time in two panels and copies, moves or deletes the files in them.
 * Selection changes end in showSelection(), which fills the reference panel from column 0 of the
 * row and the other from the selected column; the buttons then act on the file their panel holds.
 * A deletion goes in steps: prepareDeletion() reads the disk, confirmLoss() may ask,
 * giveAllToCopy() passes on side files and marks, and only then are files deleted. Entries whose
 * file is gone leave through removeEntry(). The model exists only after execFor() has called
 * setupModel().
 */
#include "tools/search/similar/dlgsimilarresult.h"
#include "ui_dlgsimilarresult.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "disk/samecontent.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/zovfileinfo.h"
#include "items/model/itemselection.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/fileoperation.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "tools/search/similar/copysidefiles.h"
#include "tools/search/similar/similarentrymodel.h"
#include "views/files/dlgfile.h"
#include "views/files/myfiledialog.h"
#include "views/picture/mybitmapview.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QHeaderView>
#include <QMenu>
#include <QMessageBox>
#include <QPointer>
#include <QShortcut>

DlgSimilarResult::DlgSimilarResult(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgSimilarResult>())
{
    ui->setupUi(this);
    ui->splitter->setStretchFactor(0, 1);
    ui->splitter->setStretchFactor(1, 0);
    ui->splitter->setStretchFactor(2, 1);
    ui->splitter->setSizes({ 200, 100, 100 }); // at the first start: photos need the room
    ui->splitter->setChildrenCollapsible(false);
    ui->twList->header()->setStretchLastSection(false);
    // The panels store pointers to widgets, so setupUi() must have made them before.
    setupPanels();

    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->twList, &QWidget::customContextMenuRequested, this, &DlgSimilarResult::onThumbContextMenu);
    connect(ui->tbPrevious, &QToolButton::clicked, this, [this] { step(-1); });
    connect(ui->tbNext, &QToolButton::clicked, this, [this] { step(1); });
    connect(new QShortcut(Qt::Key_PageUp, this), &QShortcut::activated, this, [this] { step(1); });
    connect(new QShortcut(Qt::Key_PageDown, this), &QShortcut::activated, this, [this] { step(-1); });
}

// Defined here because the unique_ptr needs the complete Ui::DlgSimilarResult to delete it, and
// the header only declares that class.
DlgSimilarResult::~DlgSimilarResult() = default;

// Binds the widgets of both sides to their Panel and connects them in one loop, so that the sides
// behave alike. The lambdas keep the pointer to the member panel, not a reference to the local
// table, which is gone by the time a button is clicked.
void DlgSimilarResult::setupPanels()
{
    reference = { ui->spreview, ui->leRefName, ui->leRefFolder, ui->lRefSize, ui->lRefDate, ui->lRefType, ui->lRefDim,
        ui->lRefCRC, ui->lRefDimL, nullptr };
    selected = { ui->dpreview, ui->leCurName, ui->leCurFolder, ui->lCurSize, ui->lCurDate, ui->lCurType, ui->lCurDim,
        ui->lCurCRC, ui->lCurDimL, nullptr };
    const struct {
        Panel *panel;
        QToolButton *zoomOut, *zoomIn, *realSize, *bestFit, *copy, *move, *remove;
    } sides[] = {
        { &reference, ui->tbRefZoom1, ui->tbRefZoom2, ui->tbRefZoom3, ui->tbRefZoom4, ui->tbRefCopy, ui->tbRefMove,
            ui->tbRefDel },
        { &selected, ui->tbCurZoom1, ui->tbCurZoom2, ui->tbCurZoom3, ui->tbCurZoom4, ui->tbCurCopy, ui->tbCurMove,
            ui->tbCurDel },
    };
    for (const auto &side : sides) {
        Panel *panel = side.panel;
        panel->view->setPreviewAllowed(true);
        panel->view->setGhostscriptCheck(false);
        panel->view->setAutoPlay(false);
        panel->view->bitmapView()->setBackgroundColor(palette().color(QPalette::Window));
        // fillPanel() writes these facts as well, but a picture that is ready only later needs
        // them written again.
        connect(panel->view, &MyView::loaded, this, [=] { showImageFacts(*panel); });
        connect(side.zoomOut, &QToolButton::clicked, panel->view, &MyView::zoomOut);
        connect(side.zoomIn, &QToolButton::clicked, panel->view, &MyView::zoomIn);
        connect(side.realSize, &QToolButton::clicked, panel->view, &MyView::zoom100);
        connect(
            side.bestFit, &QToolButton::clicked, panel->view, [=] { panel->view->setFit(MyBitmapView::FitLarger); });
        // Copies: each of these may give the panel another file.
        connect(side.copy, &QToolButton::clicked, this, [=] { copyEntry(SimilarFile(panel->file)); });
        connect(side.move, &QToolButton::clicked, this, [=] { moveEntry(SimilarFile(panel->file)); });
        connect(side.remove, &QToolButton::clicked, this, [=] { deleteEntry(SimilarFile(panel->file)); });
    }
}

// Offers only the orders that make sense for the method, so method must be set before. Meant for
// one call per dialog: a second would add the sort items again and connect the box twice.
void DlgSimilarResult::setupModel(const QVector<SimilarFiles> &groups)
{
    if (method != SameFileName)
        ui->cbSort->addItem(tr("Filename"), SimilarEntryModel::ByName);
    ui->cbSort->addItem(tr("Date"), SimilarEntryModel::ByDate);
    ui->cbSort->addItem(tr("Size"), SimilarEntryModel::BySize);
    if (method == SimilarImageContent)
        ui->cbSort->addItem(tr("Similarity"), SimilarEntryModel::BySimilarity);
    // Adding the first item has made it current. The box goes back to no choice before its signal
    // is connected, so that onSortChanged() can't run while model is still null.
    ui->cbSort->setCurrentIndex(-1);
    connect(ui->cbSort, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgSimilarResult::onSortChanged);

    model = new SimilarEntryModel(groups, method, this);
    ui->twList->setModel(model);
    ui->twList->setIconSize(QSize(64, 64));
    ui->twList->setItemDelegate(new SimilarEntryDelegate(model));
    // setModel() gives the view a new selection model, so this connection has to come after it.
    connect(
        ui->twList->selectionModel(), &QItemSelectionModel::selectionChanged, this, &DlgSimilarResult::showSelection);
}

// Sets the method first, because the visible fields, the sort items and the model depend on it.
// Only removeEntry() accepts the dialog here, when the last row has gone; closing it gives false.
bool DlgSimilarResult::execFor(const QVector<SimilarFiles> &groups, SimilarMethod searchMethod)
{
    method = searchMethod;
    for (QWidget *widget : QList<QWidget *>{ ui->label_12, ui->lCurPerc, ui->lRefPerc })
        widget->setVisible(method == SimilarImageContent);
    for (QWidget *widget : QList<QWidget *>{ ui->lRefCaption6, ui->lRefCRC, ui->lCurCaption6, ui->lCurCRC })
        widget->setVisible(method == SameFileData); // the others have no sum of the file
    SettingsHelper helper("SimilarR");
    helper.addPair({ ui->splitter, "splitter" });
    restoreDialogState(helper, this);
    setupModel(groups);
    ui->twList->setFocus();
    select(0, 1);
    // A successful select() has already come here through the signal. This call also sets the
    // buttons when there was nothing to select, and costs little otherwise, as fillPanel() skips a
    // file it already shows.
    showSelection();

    // The dialog can be destroyed while exec() runs its event loop, for instance together with its
    // parent. No member may be touched after that, so the result is kept in a local and the state
    // is saved only if the dialog is still there.
    const QPointer<DlgSimilarResult> alive = this;
    const bool accepted = exec() == Accepted;
    if (alive)
        saveDialogState(helper);
    return accepted;
}

void DlgSimilarResult::showEvent(QShowEvent *event)
{
    // Taken at this moment because execFor() has by then hidden the fields that the method doesn't
    // use, which can change the size hint.
    ui->layoutWidget1->setFixedHeight(ui->layoutWidget1->sizeHint().height());
    QDialog::showEvent(event);
}

// With nothing selected, value(0) gives an invalid index, whose row and column are -1.
QModelIndex DlgSimilarResult::selectedIndex() const
{
    return ui->twList->selectionModel()->selectedIndexes().value(0);
}

// A place for which the model has no index leaves the selection as it is. Otherwise the selection
// signal leads to showSelection() before this returns, provided that the selection really changes.
void DlgSimilarResult::select(int row, int column)
{
    if (const QModelIndex index = model->index(row, column); index.isValid())
        ui->twList->selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
}

// Brings panels, marks and buttons in line with the selection. It has to be called directly after
// changes to the model too, since the same index may then stand for another file and no signal
// comes. A selected reference is replaced by column 1, and the signal of that change calls this
// method again.
void DlgSimilarResult::showSelection()
{
    const QModelIndex index = selectedIndex();
    if (index.isValid() && index.column() == 0)
        return select(index.row(), 1); // the reference has a panel of its own

    // The reference goes first, because the similarity shown for the selected file may be read
    // from reference.file.
    fillPanel(reference, model->entry(index.siblingAtColumn(0)));
    fillPanel(selected, model->entry(index));
    if (index.isValid())
        model->setData(index, true, SimilarEntryModel::MarkedRowRole);
    ui->twList->scrollTo(index);
    if (index.column() == 1)
        ui->twList->scrollTo(index.siblingAtColumn(0)); // else the reference is out of sight
    ui->tbPrevious->setEnabled(index.column() != 1);
    // Columns run from 0 to the size of the group less one. In a group of 3, column 1 has a next
    // file, as 2 < 3, but column 2 has none, as 3 < 3 is false.
    ui->tbNext->setEnabled(index.isValid() && index.column() + 1 < model->groupSize(index.row()));
    for (QToolButton *button :
        { ui->tbRefCopy, ui->tbRefMove, ui->tbRefDel, ui->tbCurCopy, ui->tbCurMove, ui->tbCurDel })
        button->setEnabled(index.isValid());
}

// A null file empties the panel. The picture is loaded only when the panel gets another file, so
// repeated calls keep zoom and position.
void DlgSimilarResult::fillPanel(Panel &panel, const SimilarFile &file)
{
    // This comes before the early return below: a new reference can change the value while the
    // selected file stays the same. Suppose B was found 95 alike to A and is now the reference: A
    // has 0 itself, so the 95 of B is shown for it.
    if (&panel == &selected) {
        // All are compared with the first reference, which has no value itself. The order may have changed since.
        const SimilarFile &valued = file && !file->similarity && reference.file ? reference.file : file;
        ui->lCurPerc->setText(file ? QString::number(valued->similarity) : QString());
    }
    if (panel.file == file)
        return;
    panel.file = file;
    // A time of 0 means that none is known and leaves the date invalid.
    const QDateTime modified = file && file->modified ? QDateTime::fromMSecsSinceEpoch(file->modified) : QDateTime();
    panel.name->setText(file ? file->name(true) : QString());
    panel.folder->setText(file ? platform::nativePath(folderOfPath(file->path)) : QString());
    panel.size->setText(file ? formatFileSize(file->size) : QString());
    panel.date->setText(dateTimeText(modified, " "));
    panel.crc->setText(file ? QString::number(file->crc) : QString());
    if (!file || !panel.view->set(file->path, false, true))
        panel.view->clear();
    showImageFacts(panel);
}

// Without a picture the fields are emptied and greyed out. The last number is the bits per pixel:
// 3 components of 8 bits give 24, as in "4000x3000 - 24", and it is 0 when the file information is
// not valid.
void DlgSimilarResult::showImageFacts(Panel &panel)
{
    const MyBitmapView *view = panel.view->bitmapView();
    const ZovFileInfo &info = view->fileInfo();
    const bool hasImage = panel.view->hasImage();
    const int depth = info.isValid() ? info.info.components * info.info.bitsPerComponent : 0;
    const QSize size = view->imageSize();
    panel.type->setText(hasImage && info.isValid() ? QString::fromUtf8(info.info.formatName) : QString());
    panel.dimensions->setText(
        hasImage ? QString("%1x%2 - %3").arg(size.width()).arg(size.height()).arg(depth) : QString());
    panel.dimensions->setEnabled(hasImage);
    panel.dimensionsCaption->setEnabled(hasImage);
}

void DlgSimilarResult::step(int columns)
{
    const QModelIndex index = selectedIndex();
    // Column 0 is never reached by stepping: from column 1, a step of -1 gives 0 and is ignored.
    // The other end is left to select().
    if (index.isValid() && index.column() + columns > 0)
        select(index.row(), index.column() + columns);
}

void DlgSimilarResult::onSortChanged(int item)
{
    if (item < 0)
        return;
    model->sort(ui->cbSort->itemData(item).toInt());
    // Sorting may put another file at the selected index without any selection signal.
    showSelection();
}

void DlgSimilarResult::onThumbContextMenu(const QPoint &position)
{
    const QModelIndex index = ui->twList->indexAt(position);
    // The reference has no menu.
    if (!index.isValid() || index.column() == 0)
        return;
    // The file under the mouse becomes the selected one first, so that selected.file below is the
    // one that was clicked.
    select(index.row(), index.column());
    // A copy, since the panel may get another file while the menu is open or during the operation.
    const SimilarFile file = selected.file;
    QMenu menu(this);
    const QAction *use = menu.addAction(tr("Use as reference"));
    menu.addSeparator();
    const QAction *remove = menu.addAction(tr("Delete file"));
    menu.addSeparator();
    const QAction *copy = menu.addAction(tr("Copy file to..."));
    const QAction *move = menu.addAction(tr("Move file to..."));
    const QAction *chosen = menu.exec(ui->twList->viewport()->mapToGlobal(position));
    if (!chosen)
        return;
    if (chosen == use) {
        model->useAsReference(selectedIndex());
        showSelection();
    } else if (chosen == remove) {
        deleteEntry(file);
    } else if (chosen == copy) {
        copyEntry(file);
    } else if (chosen == move) {
        moveEntry(file);
    }
}

// Hours may lie between the search and the deletion, and metadata are often written so that size and date stay.
static bool isEqual(const SimilarFileEntry &copy, const SimilarFileEntry &file, SimilarMethod method)
{
    constexpr qint64 longestToRead = 100 << 20; // films would take too long
    if (copy.size != file.size || !platform::outlasts(copy.path, file.path))
        return false;
    if (file.size <= longestToRead)
        return sameContent(copy.path, file.path, false);
    return method == SameFileData && copy.isUnchanged() && file.isUnchanged();
}

// The first equal file is enough; null means that there is none.
static SimilarFile findEqual(const SimilarFile &file, const SimilarFiles &others, SimilarMethod method)
{
    const auto found = std::find_if(
        others.begin(), others.end(), [&](const SimilarFile &other) { return isEqual(*other, *file, method); });
    return found == others.end() ? nullptr : *found;
}

// By their names or contents, files are alike without being equal.
static bool hasAlike(const SimilarFile &file, const SimilarFiles &others, SimilarMethod method)
{
    // After a search for equal data this gives false: if findEqual() has found nothing there, the
    // result of the search no longer holds, and the user must be asked.
    return method != SameFileData && file->isUnchanged()
        && std::any_of(others.begin(), others.end(), [&](const SimilarFile &other) {
               return other->isUnchanged() && platform::outlasts(other->path, file->path);
           });
}

static bool exists(const QString &path)
{
    // When there is no answer the file counts as existing, so that its entry stays in the list.
    return askDisk([path] { return QFileInfo::exists(path); }).value_or(true);
}

// Sidecars and the like. Another picture that goes with the file is none of its copies.
static ItemSelection withCompanions(const QString &path, bool wanted)
{
    // The file itself is always included, and comes first; without wanted it stays alone.
    ItemSelection files = ItemSelection::fromPaths({ path });
    CompanionFinder finder;
    const QString folder = folderOfPath(path);
    for (const QString &name : wanted ? finder.companions(folder, fileNameOfPath(path)) : QStringList()) {
        if (!isPictureOrFilm(name))
            files.append(ItemSelection::Item(folder + name, true));
    }
    return files;
}

// Nothing when the user has given up.
static ItemSelection askForCompanions(const QString &path)
{
    return askDisk([=] {
        return withCompanions(path, CompanionFiles::instance()->useForOther);
    }).value_or(ItemSelection());
}

// What is to be known before a file is deleted.
struct Deletion {
    bool isGone = false;     // another program was faster
    SimilarFile copy;        // an equal file, which stays
    bool isLast = false;     // there may be no other copy
    bool holdsMarks = false; // of the photo beside it
    ItemSelection files;     // with its companions
};

// Does the reading from disk for a deletion and changes nothing, so giving up at this point costs
// nothing. When the file is gone, the other fields keep their defaults.
static Deletion prepareDeletion(const SimilarFile &file, const SimilarFiles &others, SimilarMethod method)
{
    Deletion deletion;
    deletion.isGone = !QFileInfo::exists(file->path);
    if (deletion.isGone)
        return deletion;
    deletion.copy = findEqual(file, others, method);
    deletion.isLast = !deletion.copy && !hasAlike(file, others, method);
    deletion.holdsMarks = belongsToPicture(file->path);
    deletion.files = withCompanions(file->path, CompanionFiles::instance()->useForDelete);
    deletion.files.removeSharedCompanions();
    return deletion;
}

// There is no question before other deletions.
static bool confirmLoss(QWidget *parent, const SimilarFile &file, const Deletion &deletion)
{
    QString text;
    if (deletion.isLast)
        text = DlgSimilarResult::tr(
            "The files have changed since they were compared: there may be no other copy of \"%1\". Delete it?");
    else if (deletion.holdsMarks)
        text = DlgSimilarResult::tr(
            "\"%1\" holds what is known of the photo beside it, such as its keywords. Delete it?");
    return text.isEmpty()
        || askUser(parent, DlgSimilarResult::tr("Delete file"), text.arg(file->name(true)),
               QMessageBox::Yes | QMessageBox::Cancel, QMessageBox::Cancel, QMessageBox::Warning)
        == QMessageBox::Yes;
}

// The user sees two equal files, and can't know which of them has the stars.
static bool giveAllToCopy(const QString &path, const QString &copy)
{
    bool given = false;
    runLongWork(QString(), [&](LongWork &) {
        // Side files go first. If they can't be written, the catalog stays untouched and the
        // caller keeps the file.
        given = giveSideFilesToCopy(path, copy);
        if (!given)
            return;
        CDB *catalog = CDB::instance();
        // The stars are read before the marks are passed on, which may lower them: a copy that had
        // 4 and now has 2 gets its 4 back, while one that rose from 2 to 5 keeps the 5.
        const int copyId = catalog->getImageId(copy), stars = catalog->getRating(copyId);
        giveMarksToCopy(path, copy);
        // Few stars may have told which of the two should go.
        if (catalog->getRating(copyId) < stars)
            catalog->setRatingById(copyId, stars);
    });
    return given;
}

void DlgSimilarResult::deleteEntry(const SimilarFile &file)
{
    if (!file)
        return;
    // The work gets its own copies of the entry, its group and the method, and so touches no
    // member of the dialog. An empty result means that the user gave up.
    const auto deletion = askDisk(
        [file, others = model->othersWith(file), method = method] { return prepareDeletion(file, others, method); });
    if (!deletion)
        return;
    if (deletion->isGone)
        return removeEntry(file);
    if (!confirmLoss(this, file, *deletion))
        return;
    if (deletion->copy && !giveAllToCopy(file->path, deletion->copy->path)) {
        showNotice(this, tr("Delete file"),
            tr("The file was kept: its keywords or other side files could not be written beside its copy."));
        return;
    }

    // All entries are made before any address is taken, because a growing vector moves its
    // elements and would leave the list with dangling pointers.
    std::vector<FileOperation::File> files;
    for (const QString &path : deletion->files.filePaths())
        files.emplace_back(path);
    QList<FileOperation::FileBase *> list;
    for (FileOperation::File &entry : files)
        list.append(&entry);
    FileOperation::deleteFiles(list, AppSettings::instance()->useRecycleBin);
    // Success is judged by the disk. If that can't be asked, the entry stays.
    if (exists(file->path))
        showNotice(this, tr("Delete file"), tr("The file could not be deleted."));
    else
        removeEntry(file);
}

// A null file or a cancelled folder choice ends in an empty folder, and nothing happens.
void DlgSimilarResult::copyEntry(const SimilarFile &file)
{
    const QString folder = file ? DlgFile::getFolder(this, true) : QString();
    if (!folder.isEmpty())
        MyFileDialog(this).copyFiles(askForCompanions(file->path), folder);
}

void DlgSimilarResult::moveEntry(const SimilarFile &file)
{
    const QString folder = file ? DlgFile::getFolder(this, false) : QString();
    if (folder.isEmpty())
        return;
    MyFileDialog(this).moveFiles(askForCompanions(file->path), folder);
    if (!exists(file->path)) // the user may have skipped it
        removeEntry(file);
}

void DlgSimilarResult::removeEntry(const SimilarFile &file)
{
    // Read before the removal, which may take the selection away.
    const int row = selectedIndex().row();
    model->removeEntry(file);
    if (model->rowCount() == 0)
        return accept();
    // Stays near the old place: if row 4 of 5 was the last and has gone, 4 rows are left and
    // qBound() gives 3. A row of -1 becomes 0.
    if (!selectedIndex().isValid())
        select(qBound(0, row, model->rowCount() - 1), 1);
    showSelection();
}

#include "moc_dlgsimilarresult.cpp"
