#include "tools/convert/window/dlghotfolder.h"
#include "ui_dlghotfolder.h"

#include "core/settingshelper.h"
#include "widgets/filedialogs.h"

#include <QPointer>

enum Column { RecursiveColumn, PathColumn };

DlgHotFolder::DlgHotFolder(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgHotFolder>())
{
    ui->setupUi(this);
    connect(ui->pbAddHot, &QPushButton::clicked, this, &DlgHotFolder::onAddFolder);
    connect(ui->pbRemoveHot, &QPushButton::clicked, this, &DlgHotFolder::onRemove);
    connect(ui->twHot, &QTreeWidget::itemSelectionChanged, ui->pbRemoveHot,
        [this] { ui->pbRemoveHot->setEnabled(!ui->twHot->selectedItems().isEmpty()); });
}

DlgHotFolder::~DlgHotFolder() = default;

void DlgHotFolder::addRow(const QString &folder, bool recursive)
{
    auto *row = new QTreeWidgetItem(ui->twHot, { QString(), folder });
    row->setCheckState(RecursiveColumn, recursive ? Qt::Checked : Qt::Unchecked);
}

bool DlgHotFolder::execSettings()
{
    SettingsHelper helper("HotFolder");
    QSettings &settings = helper.settings();
    restoreDialogSize(this, settings.value("geometry").toByteArray());
    const QStringList folders = settings.value("folders").toStringList();
    const QByteArray recursive = settings.value("recursive").toByteArray();
    for (int i = 0; i < folders.size(); ++i)
        addRow(folders.at(i), i < recursive.size() && recursive.at(i) == 1);
    ui->twHot->resizeColumnToContents(RecursiveColumn);
    ui->leExtension->setText(settings.value("extensions").toStringList().join(' '));

    const QPointer<DlgHotFolder> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    settings.setValue("geometry", saveGeometry());
    if (!accepted)
        return false;
    QStringList shownFolders;
    QByteArray shownRecursive;
    for (int i = 0; i < ui->twHot->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *row = ui->twHot->topLevelItem(i);
        shownFolders.append(row->text(PathColumn));
        shownRecursive.append(row->checkState(RecursiveColumn) == Qt::Checked ? 1 : 0);
    }
    settings.setValue("folders", shownFolders);
    settings.setValue("recursive", shownRecursive);
    settings.setValue("extensions", ui->leExtension->text().split(' ', Qt::SkipEmptyParts));
    return true;
}

void DlgHotFolder::onAddFolder()
{
    const QString folder = chooseDirectory(this);
    if (!folder.isEmpty())
        addRow(folder, true);
}

void DlgHotFolder::onRemove()
{
    qDeleteAll(ui->twHot->selectedItems());
}

#include "moc_dlghotfolder.cpp"
