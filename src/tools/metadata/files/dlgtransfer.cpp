#include "tools/metadata/files/dlgtransfer.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/icons.h"
#include "core/settingshelper.h"
#include "core/wheelguard.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "items/templates/templatemenu.h"
#include "ui_dlgtransfer.h"
#include "widgets/fields/datefields.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QDateTimeEdit>
#include <QPushButton>
#include <QSettings>

static const QLatin1String dateForm("yyyyMMdd hh:mm:ss");

TransferItem::TransferItem(const TransferField &field, QWidget *parent)
    : QWidget(parent)
    , field(field)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(4);
    auto *remove = new QToolButton(this);
    remove->setIcon(QIcon(":/lumora/Resources/ToolRemoveItem.png"));
    remove->setAutoRaise(true);
    remove->setFocusPolicy(Qt::NoFocus);
    connect(remove, &QToolButton::clicked, this, [this] {
        hide();
        deleteLater();
        emit removed();
    });
    row->addWidget(remove);
    auto *name = new QLabel(QStringLiteral("<b>%1</b>").arg(field.name), this);
    name->setMinimumWidth(fontMetrics().averageCharWidth() * 24);
    row->addWidget(name);
    if (isDateField(field)) {
        date = new QDateTimeEdit(QDateTime::currentDateTime(), this);
        date->setCalendarPopup(true);
        readWholeDates(date);
        row->addWidget(date);
        row->addStretch();
        guardFromWheel(this);
        return;
    }
    text = new QLineEdit(this);
    row->addWidget(text, 1);
    auto *menu = new QToolButton(this);
    menu->setIcon(namedIcon("arrow_right.png"));
    menu->setFocusPolicy(Qt::ClickFocus);
    connect(menu, &QToolButton::clicked, this, [=] {
        const int flags = TemplateMenuNoFileIndex | TemplateMenuNoZoom | TemplateMenuNoCounter | TemplateMenuXmp;
        showTemplateMenu(menu->mapToGlobal(menu->rect().topRight()), text, flags);
    });
    row->addWidget(menu);
}

QString TransferItem::value() const
{
    return date ? date->dateTime().toString(dateForm) : text->text();
}

void TransferItem::setValue(const QString &value)
{
    if (date)
        date->setDateTime(QDateTime::fromString(value, dateForm));
    else
        text->setText(value);
}

DlgTransfer::DlgTransfer(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgTransfer)
{
    ui->setupUi(this);
    ui->pbAdd->setIcon(QIcon(":/lumora/Resources/ToolAddItem.png"));
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("Apply"));
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgTransfer::onAdd);
    connect(ui->pbClear, &QPushButton::clicked, this, &DlgTransfer::onClearAll);
}

DlgTransfer::~DlgTransfer() = default;

void DlgTransfer::accept()
{
    if (datesAreReadable(this))
        QDialog::accept();
}

QList<TransferItem *> DlgTransfer::items() const
{
    QList<TransferItem *> items;
    for (int i = 0; i < ui->rows->count(); ++i) {
        auto *item = qobject_cast<TransferItem *>(ui->rows->itemAt(i)->widget());
        if (item && !item->isHidden())
            items.append(item);
    }
    return items;
}

TransferItem *DlgTransfer::addField(const TransferField &field)
{
    auto *item = new TransferItem(field, ui->scrollAreaWidgetContents);
    ui->rows->insertWidget(items().size(), item); // the stretch stays at the end
    connect(item, &TransferItem::removed, this, &DlgTransfer::updateButtons);
    updateButtons();
    return item;
}

void DlgTransfer::updateButtons()
{
    ui->pbClear->setEnabled(!items().isEmpty());
}

void DlgTransfer::onAdd()
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QMenu *current = menu;
    for (const TransferField &field : transferFields) {
        if (!field.name)
            menu->addMenu(current = new ThemedMenu(field.label, menu));
        else
            connect(current->addAction(QCoreApplication::translate(field.context, field.label)), &QAction::triggered,
                this, [this, &field] { addField(field); });
    }
    menu->popup(ui->pbAdd->mapToGlobal(ui->pbAdd->rect().topRight()));
}

void DlgTransfer::onClearAll()
{
    qDeleteAll(items());
    updateButtons();
}

bool DlgTransfer::execForSelection(const SelectionSource &source)
{
    if (!source.hasSelectedFiles(false))
        return false;
    QSettings &settings = AppSettings::instance()->settings();
    restoreDialogSize(this, settings.value("DlgTransfer/geometry").toByteArray());
    const QStringList names = settings.value("DlgTransfer/items").toStringList();
    const QStringList values = settings.value("DlgTransfer/values").toStringList();
    for (int i = 0; i < names.size(); ++i) {
        if (const TransferField *field = findTransferField(names[i]))
            addField(*field)->setValue(values.value(i));
    }
    const QPointer<DlgTransfer> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    settings.setValue("DlgTransfer/geometry", saveGeometry());
    return accepted && transfer(source);
}

bool DlgTransfer::transfer(const SelectionSource &source)
{
    QList<TransferEntry> entries;
    QStringList names, values;
    for (const TransferItem *item : items()) {
        entries.append({ &item->field, item->value() });
        names.append(item->field.name);
        values.append(item->value());
    }
    QSettings &settings = AppSettings::instance()->settings();
    settings.setValue("DlgTransfer/items", names);
    settings.setValue("DlgTransfer/values", values);
    if (entries.isEmpty())
        return false;

    const QPointer<QWidget> window = parentWidget();
    const QString title = windowTitle();
    QStringList withoutIptc;
    const QStringList failed = ItemProcess::rewriteDescribedFiles(source.model(),
        source.rows(SelectionSource::Selected | SelectionSource::ToChange),
        [&](const QString &path, DescriptionFile &descriptions) {
            return transferFile(path, entries, descriptions, &withoutIptc);
        });
    ItemProcess::reportFailures(window, failed);
    if (!withoutIptc.isEmpty())
        showMessage(window, title,
            tr("These files have no place for IPTC data. All other fields were written:") + "\n\n"
                + firstNames(withoutIptc));
    return true;
}

#include "moc_dlgtransfer.cpp"
