#include "tools/search/faces/dlgtagphoto.h"
#include "ui_dlgtagphoto.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/settingshelper.h"
#include "core/turnedrect.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "platform/processend.h"
#include "tools/search/faces/tagentrymodel.h"
#include "views/picture/mybitmapview.h"
#include "widgets/cursorscope.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QShortcut>

DlgTagPhoto::DlgTagPhoto(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgTagPhoto>())
    , faces(new TagEntryModel(this))
    , names(new TagEntryDelegate(this))
{
    ui->setupUi(this);
    ui->lvFace->setModel(faces);
    ui->lvFace->setItemDelegate(names);
    ui->splitter->setSizes({ 440, 360 });
    ui->buttonBox->button(QDialogButtonBox::Close)->setAutoDefault(false); // Enter ends a name
    MyBitmapView *view = ui->wPreview->view();
    view->setFit(MyBitmapView::FitLarger);
    view->setInteractionFlags(MyBitmapView::SelectionMode);
    view->setButtonAction(0, MyBitmapView::SelectAction);
    connectControls();
}

DlgTagPhoto::~DlgTagPhoto() = default;

void DlgTagPhoto::connectControls()
{
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &DlgTagPhoto::reject);
    connect(ui->tbPrevious, &QToolButton::clicked, this, &DlgTagPhoto::onPrevious);
    connect(ui->tbNext, &QToolButton::clicked, this, &DlgTagPhoto::onNext);
    connect(new QShortcut(Qt::CTRL | Qt::Key_Left, this), &QShortcut::activated, this, &DlgTagPhoto::onPrevious);
    connect(new QShortcut(Qt::CTRL | Qt::Key_Right, this), &QShortcut::activated, this, &DlgTagPhoto::onNext);
    connect(ui->pbWrite, &QPushButton::clicked, this, &DlgTagPhoto::onWrite);
    connect(ui->tbSearch, &QToolButton::clicked, this, &DlgTagPhoto::searchFaces);
    connect(ui->tbAdd, &QToolButton::clicked, this, &DlgTagPhoto::addRegion);
    connect(ui->tbRemove, &QToolButton::clicked, this, &DlgTagPhoto::removeSelectedFaces);
    connect(ui->lvFace, &QWidget::customContextMenuRequested, this, &DlgTagPhoto::onContextMenuRequested);
    connect(ui->lvFace->selectionModel(), &QItemSelectionModel::selectionChanged, this, &DlgTagPhoto::updateControls);
    connect(ui->wPreview->view(), &MyBitmapView::selectionChangedEnd, this, &DlgTagPhoto::updateControls);
    connect(faces, &QAbstractItemModel::dataChanged, this, &DlgTagPhoto::onDataChanged);
}

void DlgTagPhoto::execFor(const SelectionSource &source)
{
    SettingsHelper helper("TagFace");
    helper.addPair({ ui->splitter, "splitter" });
    helper.addPair({ ui->sbThreshold, "threshold", 0.5 });
    restoreDialogState(helper, this);
    names->loadHistory(AppSettings::instance()->userDataFolder() + "tagface_history.ini");

    list = source.model();
    files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    updateControls();
    if (!files.isEmpty())
        showFile();
    const QPointer<DlgTagPhoto> alive = this;
    exec();
    if (alive)
        saveDialogState(helper);
}

void DlgTagPhoto::reject()
{
    if (mayLeave())
        QDialog::reject();
}

void DlgTagPhoto::stepTo(int position)
{
    if (waiting || position < 0 || position >= files.size() || !mayLeave())
        return;
    current = position;
    showFile();
}

// ---- The picture and its faces ----

void DlgTagPhoto::showFile()
{
    const QString path = files.filePath(current); // empty when the file has left the list
    ui->lInfoNav->setText(tr("%1 / %2").arg(current + 1).arg(files.size()));
    ui->lInfoNav->setVisible(files.size() > 1);
    ui->lName->setText(path.section('/', -1));
    start([path, params = LoadParams::forViewer(path), certainty = ui->sbThreshold->value()] {
        return loadWithFaces(path, params, certainty);
    });
}

// The pictures travel by value, so the job needs neither the list nor the dialog.
void DlgTagPhoto::start(const Job &job)
{
    waiting = std::make_unique<CursorScope>(Qt::WaitCursor);
    updateControls();
    askDiskAside(nullptr, this, 0, job, [this](const TagFutureResult &result, bool) { onFacesReady(result); });
}

void DlgTagPhoto::onFacesReady(const TagFutureResult &result)
{
    waiting.reset();
    if (result.image != ui->wPreview->view()->bitmap() || result.image.isNull())
        showPicture(result);
    else if (faces->rowCount() || !result.entries.isEmpty())
        changed = true; // by a search
    faces->setEntries(result.entries);
    ui->wPreview->view()->setRegions(faces->regions());
    updateControls();
    // Not on the number box, which takes Ctrl and an arrow for itself.
    QWidget *next = ui->lvFace->isEnabled() ? static_cast<QWidget *>(ui->lvFace) : ui->buttonBox;
    next->setFocus();
    ui->lvFace->setCurrentIndex(faces->index(0));
    if (result.foundNone)
        showMessage(this, windowTitle(), tr("The search found no face."));
}

void DlgTagPhoto::showPicture(const TagFutureResult &result)
{
    MyBitmapView *view = ui->wPreview->view();
    changed = false;
    stored = result.stored;
    for (QLabel *label : { ui->lInfo1, ui->lInfo2, ui->lInfo3 })
        label->clear();
    if (result.image.isNull()) {
        view->clear();
        ui->lInfo1->setText(tr("The file cannot be read."));
        return;
    }
    const QFileInfo file(files.filePath(current));
    view->setBitmap(QFileInfo(), result.image, result.info);
    ui->lInfo1->setText(tr("%1 x %2").arg(result.info.info.width).arg(result.info.info.height));
    ui->lInfo2->setText(formatFileSize(file.size()));
    ui->lInfo3->setText(dateTimeText(file.lastModified(), " "));
}

void DlgTagPhoto::updateControls()
{
    const MyBitmapView *view = ui->wPreview->view();
    const bool ready = !waiting && view->hasImage();
    ui->tbPrevious->setEnabled(!waiting && current > 0);
    ui->tbNext->setEnabled(!waiting && current < files.size() - 1);
    ui->tbSearch->setEnabled(ready);
    ui->lvFace->setEnabled(ready);
    ui->tbAdd->setEnabled(ready && view->selectionRect().isValid());
    ui->tbRemove->setEnabled(ready && ui->lvFace->selectionModel()->hasSelection());
    ui->pbWrite->setEnabled(ready);
}

// Finds nothing of what the user or another program has named, such as a profile or a pet, so that stays.
void DlgTagPhoto::searchFaces()
{
    TagFutureResult known;
    known.image = ui->wPreview->view()->bitmap();
    known.entries = faces->entries();
    start([known, certainty = ui->sbThreshold->value()] {
        TagFutureResult result = known;
        auto &entries = result.entries;
        entries.erase(std::remove_if(entries.begin(), entries.end(),
                          [](const TagEntry &entry) { return entry.region.name.isEmpty() && entry.stored < 0; }),
            entries.end());
        const QVector<TagEntry> kept = entries, faces = findFaces(known.image, certainty);
        result.foundNone = faces.isEmpty();
        for (const TagEntry &found : faces) {
            const auto isFound = [&](const TagEntry &old) { return isSameFace(old.region.rect, found.region.rect); };
            if (std::none_of(kept.begin(), kept.end(), isFound))
                entries.append(found);
        }
        return result;
    });
}

void DlgTagPhoto::changeEntries(const QVector<TagEntry> &entries)
{
    changed = true;
    faces->setEntries(entries);
    ui->wPreview->view()->setRegions(faces->regions());
    updateControls();
}

void DlgTagPhoto::addRegion()
{
    MyBitmapView *view = ui->wPreview->view();
    const QRect area = view->selectionRect().normalized();
    const QSizeF size = view->bitmap().size();
    TagEntry entry;
    entry.region.rect = { area.x() / size.width(), area.y() / size.height(), area.width() / size.width(),
        area.height() / size.height() };
    entry.face = cropFace(view->bitmap(), entry.region.rect);
    view->clearSelection();
    changeEntries(faces->entries() + QVector<TagEntry>{ entry });
    const QModelIndex added = faces->index(faces->rowCount() - 1);
    ui->lvFace->setCurrentIndex(added);
    ui->lvFace->edit(added);
}

void DlgTagPhoto::removeSelectedFaces()
{
    QVector<TagEntry> remaining;
    for (int row = 0; row < faces->rowCount(); ++row) {
        if (!ui->lvFace->selectionModel()->isSelected(faces->index(row)))
            remaining.append(faces->entries()[row]);
    }
    if (remaining.size() < faces->rowCount())
        changeEntries(remaining);
}

void DlgTagPhoto::onDataChanged()
{
    changed = true;
    ui->wPreview->view()->setRegions(faces->regions());
}

void DlgTagPhoto::onContextMenuRequested(const QPoint &point)
{
    ThemedMenu menu(this);
    menu.addAction(tr("Remove"), this, &DlgTagPhoto::removeSelectedFaces)->setEnabled(ui->tbRemove->isEnabled());
    menu.exec(ui->lvFace->mapToGlobal(point));
}

// ---- Writing ----

QList<FaceChange> DlgTagPhoto::changes() const
{
    QList<FaceChange> list;
    for (const FaceRegion &region : stored)
        list.append({ region, {} });
    for (const TagEntry &entry : faces->entries()) {
        if (entry.stored < 0)
            list.append({ {}, entry.region });
        else
            list[entry.stored].now = entry.region;
    }
    // As the file's own pixels lie
    const int back = reversedOrientation(ui->wPreview->view()->appliedOrientation());
    for (FaceChange &change : list) {
        change.former.rect = turnedRect(change.former.rect, back);
        change.now.rect = turnedRect(change.now.rect, back);
    }
    return list;
}

// The list names a file that could not be written.
bool DlgTagPhoto::write()
{
    const int row = files.row(current);
    if (!list || row < 0 || !files.itemData(current))
        return false;
    const MyBitmapView *view = ui->wPreview->view();
    const ZOV_FILEINFO &info = view->fileInfo().info;
    const QSize size(info.width, info.height);
    if (!ItemProcess::writeFaces(list, { row }, changes(), view->appliedOrientation() >= 5 ? size.transposed() : size))
        return false;
    const ItemData *item = files.itemData(current);
    // Who is named here is found again, also when the names in files are left alone.
    if (item && item->imageId() > 0)
        CategoryManager::instance()->setPeople(item->imageId(), item->faceRegions());
    stored = faces->regions();
    faces->markAsStored();
    changed = false;
    return true;
}

void DlgTagPhoto::onWrite()
{
    const QString question = tr("This will overwrite XMP face's regions of the file. \n\nDo you want to continue?");
    if (stored.isEmpty()
        || DlgMessage::confirm(this, tr("Overwrite face regions"), question, DlgMessage::OverwriteFaceRegions)
            == QMessageBox::Ok)
        write();
}

bool DlgTagPhoto::mayLeave()
{
    if (!changed || waiting || platform::ProcessEnd::isRequested())
        return true;
    const QMessageBox::StandardButton answer
        = askUser(this, windowTitle(), tr("The faces of this picture have changed. Write them into the file?"),
            QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Yes);
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && write());
}

#include "moc_dlgtagphoto.cpp"
