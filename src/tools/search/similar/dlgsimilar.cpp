#include "tools/search/similar/dlgsimilar.h"
#include "ui_dlgsimilar.h"

#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "tools/search/similar/dlgsimilarresult.h"
#include "widgets/cursorscope.h"
#include "widgets/filedialogs.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QHeaderView>
#include <QPointer>
#include <QShortcut>

enum Column { RecursiveColumn, PathColumn };

DlgSimilar::DlgSimilar(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgSimilar>())
{
    ui->setupUi(this);
    ui->twList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    ui->twList->header()->setStretchLastSection(false);
    ui->lInfo->setElideMode(Qt::ElideRight);
    ui->lInfo->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    linkSlider(ui->hsValue, ui->sbValue);
    enableWith(ui->rbSameName, { ui->cbExt });
    enableWith(ui->rbSimilar, { ui->hsValue, ui->sbValue });

    connect(ui->buttonBox->button(QDialogButtonBox::Ok), &QPushButton::clicked, this, &DlgSimilar::onSearch);
    connect(ui->buttonBox->button(QDialogButtonBox::Cancel), &QPushButton::clicked, this, &DlgSimilar::onCancel);
    connect(ui->pbAddFiles, &QPushButton::clicked, this, &DlgSimilar::onAddFiles);
    connect(ui->pbAddFolder, &QPushButton::clicked, this, &DlgSimilar::onAddFolder);
    connect(ui->pbRemove, &QPushButton::clicked, this, &DlgSimilar::onRemove);
    connect(new QShortcut(Qt::Key_Delete, this), &QShortcut::activated, this, &DlgSimilar::onRemove);
    connect(ui->twList, &QTreeWidget::itemSelectionChanged, this,
        [this] { ui->pbRemove->setEnabled(!ui->twList->selectedItems().isEmpty()); });
    connect(&signing, &QFutureWatcher<void>::progressRangeChanged, ui->pbProgress, &QProgressBar::setRange);
    connect(&signing, &QFutureWatcher<void>::progressValueChanged, ui->pbProgress, &QProgressBar::setValue);
    connect(&signing, &QFutureWatcher<void>::finished, this, &DlgSimilar::onSigned);
}

DlgSimilar::~DlgSimilar()
{
    stopAll();
}

void DlgSimilar::stopAll()
{
    collecting.reset();
    collection.reset();
    comparison.reset();
    if (stopSigning)
        *stopSigning = true;
    signing.setFuture(QFuture<void>());
    waitCursor.reset();
}

bool DlgSimilar::execFor(const QString &folder)
{
    SettingsHelper helper("Similar");
    helper.addPair({ ui->cbExt, "ext", false });
    helper.addPair({ ui->sbValue, "value", 50 });
    helper.addPair({ ui->leExt, "iExt" });
    helper.addPair({ ui->cbFolders, "folders", false });
    restoreDialogState(helper, this);
    const int stored = helper.settings().value("method").toInt();
    (stored == SameFileData                 ? ui->rbSameData
            : stored == SimilarImageContent ? ui->rbSimilar
                                            : ui->rbSameName)
        ->setChecked(true);
    if (!folder.isEmpty())
        addRow(folder, true);

    const QPointer<DlgSimilar> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    helper.settings().setValue("method", method());
    const SimilarProcess2::Groups groups = accepted ? comparison->groups() : SimilarProcess2::Groups();
    stopAll();
    if (!accepted)
        return false;

    const QPointer<DlgSimilarResult> results = new DlgSimilarResult(parentWidget());
    results->execFor(groups, method());
    delete results;
    return true;
}

void DlgSimilar::addRow(const QString &path, bool isFolder)
{
    auto *row = new QTreeWidgetItem(ui->twList, { QString(), path });
    if (isFolder)
        row->setCheckState(RecursiveColumn, Qt::Checked);
}

SimilarMethod DlgSimilar::method() const
{
    return ui->rbSameData->isChecked() ? SameFileData : ui->rbSimilar->isChecked() ? SimilarImageContent : SameFileName;
}

void DlgSimilar::onAddFiles()
{
    const QStringList files = openImages(this, lastFolder);
    for (const QString &file : files)
        addRow(file, false);
    if (!files.isEmpty())
        lastFolder = folderOfPath(files.first());
}

void DlgSimilar::onAddFolder()
{
    const QString folder = chooseDirectory(this, lastFolder);
    if (!folder.isEmpty())
        addRow(folder, true);
}

void DlgSimilar::onRemove()
{
    qDeleteAll(ui->twList->selectedItems());
}

void DlgSimilar::setIdle()
{
    for (QDialogButtonBox::StandardButton button : { QDialogButtonBox::Ok, QDialogButtonBox::Cancel })
        ui->buttonBox->button(button)->setEnabled(true);
    ui->pbProgress->setRange(0, 100);
    ui->pbProgress->setValue(0);
    ui->lInfo->setText(QString());
}

void DlgSimilar::onSearch()
{
    QList<SimilarProcess1::Item> items;
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *row = ui->twList->topLevelItem(i);
        items.append({ row->text(PathColumn), row->checkState(RecursiveColumn) != Qt::Unchecked });
    }
    for (QDialogButtonBox::StandardButton button : { QDialogButtonBox::Ok, QDialogButtonBox::Cancel })
        ui->buttonBox->button(button)->setEnabled(false);

    comparison.reset();
    collection.reset(new SimilarProcess1);
    collecting = std::make_unique<QObject>();
    collection->setItems(items, ui->leExt->text());
    connect(collection.get(), &SimilarProcess1::progress, collecting.get(), [this](int total, const QString &folder) {
        ui->lInfo->setText(tr("Step 1/2: %1 files found").arg(total) + " - " + folder);
    });
    connect(collection.get(), &QThread::finished, collecting.get(), [this] { onCollected(); });
    collection->start();
}

void DlgSimilar::onCollected()
{
    ui->buttonBox->button(QDialogButtonBox::Cancel)->setEnabled(true);
    const SimilarFiles files = collectAllEntries(collection->result());
    ui->lInfo->setText(tr("Step 2/2: %1 files found").arg(files.size()));
    ui->pbProgress->setValue(0);
    waitCursor = std::make_unique<CursorScope>(Qt::WaitCursor);
    stopSigning = std::make_shared<std::atomic<bool>>(false);
    signing.setFuture(signFiles(files, method(), makePreviewLoadParams(), stopSigning));
}

void DlgSimilar::onSigned()
{
    waitCursor.reset();
    if (*stopSigning || !collection)
        return setIdle();
    comparison = std::make_unique<SimilarProcess2>();
    comparison->items = collection->result();
    comparison->method = method();
    comparison->value = ui->sbValue->value();
    comparison->sameExtension = ui->cbExt->isChecked();
    comparison->betweenFolders = ui->cbFolders->isChecked();
    ui->pbProgress->setRange(0, 100);
    connect(comparison.get(), &SimilarProcess2::progress, ui->pbProgress, &QProgressBar::setValue);
    connect(comparison.get(), &QThread::finished, comparison.get(), [this] { onCompared(); });
    comparison->start();
}

void DlgSimilar::onCompared()
{
    if (comparison && !comparison->groups().isEmpty())
        return accept();
    setIdle();
    showMessage(this, tr("Warning"), tr("No files found!"));
}

void DlgSimilar::onCancel()
{
    if (signing.isRunning()) {
        *stopSigning = true;
    } else if (comparison && comparison->isRunning()) {
        comparison.reset();
        onCompared();
    } else {
        reject();
    }
}

#include "moc_dlgsimilar.cpp"
