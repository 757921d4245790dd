#include "views/files/dlgopenwith.h"

#include "core/displaytext.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "ui_dlgopenwith.h"
#include "views/files/openwith.h"

#include <QFileIconProvider>

enum Column { NameColumn, PathColumn, ArgumentsColumn };

DlgOpenWith::DlgOpenWith(QStringList &names, QStringList &paths, QStringList &parameters, QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgOpenWith)
    , names(names)
    , paths(paths)
    , parameters(parameters)
{
    ui->setupUi(this);
    const int letter = fontMetrics().averageCharWidth();
    ui->treeWidget->setColumnWidth(NameColumn, 22 * letter);
    ui->treeWidget->setColumnWidth(PathColumn, 32 * letter);
    resize(width() + 26 * letter, height());
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgOpenWith::onAdd);
    connect(ui->pbDelete, &QPushButton::clicked, this, &DlgOpenWith::onDelete);
    connect(ui->pbSelectAll, &QPushButton::clicked, ui->treeWidget, &QTreeWidget::selectAll);
    connect(ui->treeWidget, &QTreeWidget::itemSelectionChanged, this, &DlgOpenWith::onSelectionChanged);
}

DlgOpenWith::~DlgOpenWith() = default;

void DlgOpenWith::editPrograms()
{
    SettingsHelper helper("OpenWith");
    lastFolder = helper.settings().value("folder").toString();
    restoreDialogState(helper, this);
    ui->treeWidget->header()->restoreState(helper.settings().value("header").toByteArray());
    for (int i = 0; i < paths.size(); ++i)
        addRow(names.value(i), paths[i], parameters.value(i));

    const QPointer<DlgOpenWith> self = this;
    const bool accepted = exec() == Accepted;
    if (!self)
        return;
    if (accepted)
        storeRows();
    saveDialogState(helper);
    helper.settings().setValue("folder", lastFolder);
    helper.settings().setValue("header", ui->treeWidget->header()->saveState());
}

void DlgOpenWith::addRow(const QString &name, const QString &path, const QString &arguments)
{
    auto *row = new QTreeWidgetItem(ui->treeWidget, { name, path, arguments });
    row->setIcon(NameColumn, QFileIconProvider().icon(QFileInfo(path)));
    row->setToolTip(PathColumn, plainToolTip(path));
    row->setData(PathColumn, Qt::UserRole, path);
    row->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEditable | Qt::ItemIsDragEnabled | Qt::ItemIsEnabled);
}

void DlgOpenWith::storeRows()
{
    names.clear();
    paths.clear();
    parameters.clear();
    for (int i = 0; i < ui->treeWidget->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *row = ui->treeWidget->topLevelItem(i);
        names.append(row->text(NameColumn));
        paths.append(row->data(PathColumn, Qt::UserRole).toString());
        parameters.append(row->text(ArgumentsColumn));
    }
}

void DlgOpenWith::onAdd()
{
    QString path = lastFolder.isEmpty() ? paths.value(0) : lastFolder, name;
    if (!OpenWith::selectProgram(path, name))
        return;
    lastFolder = PathParts(path).folder;
    addRow(name, path, QString());
}

void DlgOpenWith::onDelete()
{
    qDeleteAll(ui->treeWidget->selectedItems());
}

void DlgOpenWith::onSelectionChanged()
{
    ui->pbDelete->setEnabled(!ui->treeWidget->selectedItems().isEmpty());
}

#include "moc_dlgopenwith.cpp"
