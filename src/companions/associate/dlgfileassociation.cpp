/*
 * Lists the offered extensions with check boxes and carries the user's changes over to the system.
 * apply() registers the program, fills the rows and runs the dialog; only after OK does
 * applyRows() act, on rows whose check differs from the state that fillList() stored with them.
 * Unregistering acts at once and ends the dialog as if it had been cancelled.
 */
#include "companions/associate/dlgfileassociation.h"

#include "companions/associate/fileassociations.h"
#include "libzov/core/zov.h"
#include "ui_dlgfileassociation.h"

#include <QMessageBox>
#include <QSignalBlocker>

static const QStringList &offeredExtensions()
{
    static const QStringList extensions = { "bmp", "emf", "gif", "jp2", "jpc", "jpg", "jif", "jpeg", "ico", "icns",
        "pcx", "png", "psd", "tga", "tif", "tiff", "webp", "wmf" };
    return extensions;
}

// The names of all formats that use an extension.
static QHash<QString, QString> formatNames()
{
    QHash<QString, QString> names;
    ZOV_FORMAT_INFO info;
    for (int index = 0; index < zovGetNumberOfFormats(); ++index) {
        if (zovDescribeFormat(index, &info) != 0)
            continue;
        for (const QString &extension : QString::fromLatin1(info.extensions).split(',', Qt::SkipEmptyParts)) {
            // An extension shared by several formats collects their descriptions: "A", then "A,
            // B". The entry starts as an empty string, so the first description gets no comma.
            QString &text = names[extension];
            text += (text.isEmpty() ? "" : ", ") + QString::fromLatin1(info.description);
        }
    }
    return names;
}

DlgFileAssociation::DlgFileAssociation(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgFileAssociation>())
{
    ui->setupUi(this);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgFileAssociation::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &DlgFileAssociation::reject);
    connect(ui->pbRemoveAll, &QPushButton::clicked, this, &DlgFileAssociation::onClear);
    connect(ui->pbSelectAll, &QPushButton::clicked, this, &DlgFileAssociation::onSelectAll);
    connect(ui->pbUnregister, &QPushButton::clicked, this, &DlgFileAssociation::onUnregister);
    connect(ui->twList, &QTreeWidget::itemChanged, this, &DlgFileAssociation::onItemChanged);
}

// Stands here because unique_ptr needs the complete Ui type, which the header only declares.
DlgFileAssociation::~DlgFileAssociation() = default;

void DlgFileAssociation::fillList()
{
    const QSignalBlocker quiet(ui->twList);
    const QHash<QString, QString> names = formatNames();
    for (const QString &extension : offeredExtensions()) {
        auto *item = new QTreeWidgetItem({ extension, names.value(extension) });
        const bool associated = isExtensionAssociated(extension);
        item->setCheckState(0, associated ? Qt::Checked : Qt::Unchecked);
        // The state at the start, which applyRows() compares with the check box.
        item->setData(0, Qt::UserRole, associated);
        item->setToolTip(1, item->text(1));
        ui->twList->addTopLevelItem(item);
    }
    ui->twList->sortItems(0, Qt::AscendingOrder);
    ui->twList->resizeColumnToContents(0);
}

// The system keeps one opener for a kind of file, whichever of its extensions it has.
void DlgFileAssociation::onItemChanged(QTreeWidgetItem *item)
{
    // The checks set below would otherwise call this slot again for other rows of the group. With
    // "jpeg" checked, "jpg" and "jif" get checked too.
    const QSignalBlocker quiet(ui->twList);
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i) {
        QTreeWidgetItem *other = ui->twList->topLevelItem(i);
        if (groupOfExtension(other->text(0)) == groupOfExtension(item->text(0)))
            other->setCheckState(0, item->checkState(0));
    }
}

void DlgFileAssociation::setAllRows(Qt::CheckState state)
{
    // Each change also runs onItemChanged(), which gives the whole group the same state, so the
    // order of the rows doesn't matter.
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i)
        ui->twList->topLevelItem(i)->setCheckState(0, state);
}

void DlgFileAssociation::onClear()
{
    setAllRows(Qt::Unchecked);
}

void DlgFileAssociation::onSelectAll()
{
    setAllRows(Qt::Checked);
}

void DlgFileAssociation::onUnregister()
{
    if (!unregisterAssociations(offeredExtensions()))
        warnOfProblem();
    // Not accept(): apply() would then run applyRows() on rows that still show the earlier
    // associations.
    reject();
}

void DlgFileAssociation::apply()
{
    registerApplication(QCoreApplication::applicationDirPath() + "/vistoria");
    fillList();
    if (exec() == Accepted && !applyRows())
        warnOfProblem();
}

bool DlgFileAssociation::applyRows()
{
    bool done = true;
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *item = ui->twList->topLevelItem(i);
        const bool wanted = item->checkState(0) == Qt::Checked;
        if (wanted == item->data(0, Qt::UserRole).toBool())
            continue;
        // The &= evaluates its right side even after a failure, so one refused extension doesn't
        // keep the rest from being tried.
        done &= wanted ? registerExtension(item->text(0)) : unregisterExtension(item->text(0));
    }
    return done;
}

void DlgFileAssociation::warnOfProblem()
{
    QMessageBox::warning(this, "Problem", tr("Problem to change file association."));
}

#include "moc_dlgfileassociation.cpp"
