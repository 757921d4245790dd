#include "settings/pages/autocorrecteditor.h"

#include "core/autocorrectmanager.h"
#include "settings/dlgsettingspanel.h"
#include "ui_autocorrecteditor.h"
#include "widgets/notice.h"

#include <QHeaderView>

AutoCorrectEditor::AutoCorrectEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::AutoCorrectEditor)
{
    ui->setupUi(this);
    ui->twList->verticalHeader()->hide();
    ui->twList->horizontalHeader()->setStretchLastSection(true);
    ui->twList->setColumnWidth(0, 200);
    connect(ui->pbDel, &QPushButton::clicked, this, &AutoCorrectEditor::onDeleteCurrent);
    connect(ui->twList, &QTableWidget::itemSelectionChanged, this,
        [this] { ui->pbDel->setEnabled(ui->twList->selectionModel()->hasSelection()); });
}

AutoCorrectEditor::~AutoCorrectEditor() = default;

void AutoCorrectEditor::load()
{
    const AutoCorrectManager::Table table = AutoCorrectManager::instance()->table();
    ui->twList->setRowCount(table.size() + 1);
    int row = 0;
    for (auto entry = table.begin(); entry != table.end(); ++entry, ++row) {
        ui->twList->setItem(row, 0, new QTableWidgetItem(entry.key()));
        ui->twList->setItem(row, 1, new QTableWidgetItem(entry.value()));
    }
    // The table sorts when it is asked to. If it kept itself sorted, a row would move away between its two cells.
    QHeaderView *header = ui->twList->horizontalHeader();
    header->setSectionsClickable(true);
    header->setSortIndicatorShown(true);
    header->setSortIndicator(0, Qt::AscendingOrder);
    ui->twList->sortItems(0);
    connect(header, &QHeaderView::sortIndicatorChanged, ui->twList, &QTableWidget::sortItems);
    const QChar delimiter = AutoCorrectManager::instance()->delimiter();
    ui->leDelimiter->setText(delimiter.isNull() ? QString() : QString(delimiter));

    connect(ui->leDelimiter, &QLineEdit::textChanged, this, [this] { autoCorrectEdited = true; });
    connect(ui->twList, &QTableWidget::cellChanged, this, [this] {
        autoCorrectEdited = true;
        keepEmptyLastRow();
    });
}

void AutoCorrectEditor::store()
{
    if (!autoCorrectEdited)
        return;
    AutoCorrectManager::Table table;
    for (int row = 0; row < ui->twList->rowCount(); ++row) {
        if (!textAt(row, 0).isEmpty() && !textAt(row, 1).isEmpty())
            table.insert(textAt(row, 0).toLower(), textAt(row, 1));
    }
    AutoCorrectManager *manager = AutoCorrectManager::instance();
    manager->clear();
    manager->setEntries(table);
    const QString delimiter = ui->leDelimiter->text();
    manager->setDelimiter(delimiter.isEmpty() ? QChar() : delimiter.front());
    if (!manager->save())
        warnAboutUnsavedFile(this, AutoCorrectManager::filePath());
}

QString AutoCorrectEditor::textAt(int row, int column) const
{
    const QTableWidgetItem *item = ui->twList->item(row, column);
    return item ? item->text() : QString();
}

void AutoCorrectEditor::keepEmptyLastRow()
{
    const int last = ui->twList->rowCount() - 1;
    if (last < 0 || !textAt(last, 0).isEmpty() || !textAt(last, 1).isEmpty())
        ui->twList->insertRow(last + 1);
}

void AutoCorrectEditor::onDeleteCurrent()
{
    const auto answer = askUser(this, tr("Delete"), tr("Do you want to delete the selected Auto Correct entry?"),
        QMessageBox::Ok | QMessageBox::Cancel);
    if (answer != QMessageBox::Ok)
        return;
    autoCorrectEdited = true;
    QModelIndexList rows = ui->twList->selectionModel()->selectedRows();
    std::sort(rows.rbegin(), rows.rend());
    for (const QModelIndex &row : qAsConst(rows))
        ui->twList->removeRow(row.row());
    keepEmptyLastRow();
}

#include "moc_autocorrecteditor.cpp"
