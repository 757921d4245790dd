#include "tools/paint/dlgpresetsmanage.h"
#include "ui_dlgpresetsmanage.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "tools/paint/paintpresets.h"
#include "widgets/notice.h"

#include <QLineEdit>
#include <QPointer>

enum PresetRole { NameRole = Qt::UserRole, ToolRole, PropertiesRole };

static QString rowText(const QString &name, const QString &tool)
{
    return name + " [" + tool + "]";
}

DlgPresetsManage::DlgPresetsManage(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgPresetsManageClass>())
{
    ui->setupUi(this);
    ui->tbUp->setIcon(namedIcon("arrow_top.png"));
    ui->tbDown->setIcon(namedIcon("arrow_bottom.png"));
    ui->tbDelete->setIcon(namedIcon("delete.png"));
    ui->listWidget->setItemDelegate(new PresetsItemDelegate(this));
    connect(ui->tbDelete, &QToolButton::clicked, this, &DlgPresetsManage::onDelete);
    connect(ui->tbUp, &QToolButton::clicked, this, [this] { moveSelected(-1); });
    connect(ui->tbDown, &QToolButton::clicked, this, [this] { moveSelected(1); });
}

DlgPresetsManage::~DlgPresetsManage() = default;

static QList<PaintPreset> presetsOf(const QListWidget *list)
{
    QList<PaintPreset> presets;
    for (int row = 0; row < list->count(); ++row) {
        const QListWidgetItem *item = list->item(row);
        presets << PaintPreset{ item->data(NameRole).toString(), item->data(ToolRole).toString(),
            item->data(PropertiesRole).toHash() };
    }
    return presets;
}

void DlgPresetsManage::editPresets()
{
    const QList<PaintPreset> presets = readPaintPresets();
    for (const PaintPreset &preset : presets) {
        auto *item = new QListWidgetItem(rowText(preset.name, preset.tool), ui->listWidget);
        item->setData(NameRole, preset.name);
        item->setData(ToolRole, preset.tool);
        item->setData(PropertiesRole, preset.properties);
        item->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEditable | Qt::ItemIsEnabled);
    }

    SettingsHelper helper("Presets");
    restoreDialogState(helper, this);
    const QPointer<DlgPresetsManage> alive = this;
    exec();
    if (!alive)
        return;
    saveDialogState(helper);
    const QList<PaintPreset> edited = presetsOf(ui->listWidget);
    if (edited != presets && !writePaintPresets(edited))
        showMessage(this, windowTitle(), tr("The presets could not be saved."));
}

int DlgPresetsManage::selectedRow() const
{
    return ui->listWidget->row(ui->listWidget->selectedItems().value(0));
}

void DlgPresetsManage::onDelete()
{
    if (const int row = selectedRow(); row >= 0)
        delete ui->listWidget->takeItem(row);
}

void DlgPresetsManage::moveSelected(int by)
{
    const int from = selectedRow(), to = from + by;
    if (from < 0 || to < 0 || to >= ui->listWidget->count())
        return;
    ui->listWidget->insertItem(to, ui->listWidget->takeItem(from));
    ui->listWidget->setCurrentRow(to);
}

void PresetsItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (auto *edit = qobject_cast<QLineEdit *>(editor))
        edit->setText(index.data(NameRole).toString());
}

void PresetsItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    const auto *edit = qobject_cast<QLineEdit *>(editor);
    if (!edit)
        return;
    // The first change already shows the editor what the model holds.
    const QString name = edit->text();
    model->setData(index, name, NameRole);
    model->setData(index, rowText(name, index.data(ToolRole).toString()), Qt::DisplayRole);
}

#include "moc_dlgpresetsmanage.cpp"
