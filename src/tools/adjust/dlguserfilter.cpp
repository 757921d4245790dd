/*
 * Keeps a list of matrix filters that the user can edit, and runs the chosen one on the picture.
 * Row numbers in the list widget are indexes into file.filters, so both have to grow and shrink
 * together. Choosing a row fills the controls and starts a preview, while edits go straight into
 * the filter and wait for the Apply button to be shown. When the dialog closes, exec() applies the
 * chosen filter if the user accepted, then offers to save the changed filters.
 */
#include "tools/adjust/dlguserfilter.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "libzov/ops/zovops.h"
#include "ui_dlguserfilter.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QPointer>
#include <QRegularExpressionValidator>
#include <QScopedValueRollback>

constexpr int gridSide = 7;

static std::unique_ptr<BitmapProcessBase> createFilterProcess(const UserFilterDef &filter)
{
    // The lambda below takes its own copy of this kernel, so later edits don't reach a process
    // that is already running. The weights are packed row by row: a filter of size 3 fills the
    // first 9, and the rest stay 0.
    ZOV_USER_FILTER kernel = {};
    kernel.size = short(filter.size);
    kernel.divisor = short(filter.divisor);
    kernel.bias = short(filter.bias);
    std::copy(filter.values.begin(), filter.values.begin() + filter.size * filter.size, kernel.weights);
    return std::make_unique<ZovBitmapProcess>([kernel](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
        return zovUserFilter(source, target, area, &kernel);
    });
}

DlgUserFilter::DlgUserFilter(QWidget *parent)
    : EditDialog(parent)
    , ui(std::make_unique<Ui::DlgUserFilter>())
{
    ui->setupUi(this);
    ui->tbAdd->setIcon(namedIcon("ToolAddItem.png"));
    ui->tbDelete->setIcon(namedIcon("ToolDelete.png"));
    // The file uses it between the fields.
    ui->leName->setValidator(new QRegularExpressionValidator(QRegularExpression("[^|]*"), ui->leName));
    QWidget *before = ui->cbFilterSize;
    QList<QWidget *> controls = { ui->cbFilterSize, ui->sbDivisor, ui->sbBias };
    for (int i = 0; i < int(cells.size()); ++i) {
        cells[i] = new QSpinBox(ui->gbFilter);
        cells[i]->setRange(-99, 99);
        cells[i]->setAccessibleName(tr("Row %1, column %2").arg(i / gridSide + 1).arg(i % gridSide + 1));
        ui->matrix->addWidget(cells[i], i / gridSide, i % gridSide);
        // Each box is chained to the one before, so Tab goes from the size through the matrix row
        // by row.
        setTabOrder(before, cells[i]);
        before = cells[i];
        controls << cells[i];
    }
    onEveryChange(controls, this, [this] { onEdited(); });
    connect(ui->leName, &QLineEdit::textEdited, this, &DlgUserFilter::onEdited);
    connect(ui->lFilterList, &QListWidget::currentRowChanged, this, &DlgUserFilter::showCurrentFilter);
    connect(ui->tbAdd, &QToolButton::clicked, this, &DlgUserFilter::onAdd);
    connect(ui->tbDelete, &QToolButton::clicked, this, &DlgUserFilter::onDelete);
    connect(ui->pbApply, &QPushButton::clicked, this, [this] {
        if (current >= 0)
            previewOnImage(createProcess());
    });

    file.load();
    savedFilters = file.filters;
    for (const UserFilterDef &filter : qAsConst(file.filters))
        ui->lFilterList->addItem(filter.name);
    ui->lFilterList->setCurrentRow(0);
    // An empty list reports no row change, so this call is what disables the controls then. No
    // edit is attached yet, hence no preview starts here.
    showCurrentFilter();
}

DlgUserFilter::~DlgUserFilter() = default;

template <class Function>
void DlgUserFilter::forEachCell(int size, Function function) const
{
    // Smaller matrices sit in the middle of the grid. Size 3 gives first = 2, so index 0 is
    // cells[16] and index 8 is cells[32]. The index counts within the matrix, not within the grid.
    const int first = (gridSide - size) / 2;
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column)
            function(cells[(first + row) * gridSide + first + column], row * size + column);
    }
}

void DlgUserFilter::showCurrentFilter()
{
    current = ui->lFilterList->currentRow();
    onValueChanged();
    ui->gbFilter->setEnabled(current >= 0);
    ui->tbDelete->setEnabled(current >= 0);
    if (current < 0)
        return endPreview();
    // Without the guard, the first value set below would lead to onEdited(), which would write
    // half-filled controls back over the filter.
    const QScopedValueRollback<bool> guard(showing, true);
    const UserFilterDef &filter = file.filters[current];
    ui->leName->setText(filter.name);
    ui->sbDivisor->setValue(filter.divisor);
    ui->sbBias->setValue(filter.bias);
    // Sizes 3, 5 and 7 are the entries 0, 1 and 2. onEdited() does the reverse.
    ui->cbFilterSize->setCurrentIndex(filter.size / 2 - 1);
    // Boxes outside the matrix are zeroed as well, so that numbers of the filter shown before
    // don't turn up when the size grows.
    for (QSpinBox *cell : cells) {
        cell->setValue(0);
        cell->setEnabled(false);
    }
    forEachCell(filter.size, [&](QSpinBox *cell, int index) {
        cell->setEnabled(true);
        cell->setValue(filter.values[index]);
    });
    // What is typed waits for the Apply button, since half a matrix may be black.
    previewOnImage(createProcess());
}

void DlgUserFilter::onEdited()
{
    if (showing || current < 0)
        return;
    UserFilterDef &filter = file.filters[current];
    filter.name = ui->leName->text();
    filter.size = 2 * ui->cbFilterSize->currentIndex() + 3;
    filter.divisor = ui->sbDivisor->value();
    filter.bias = ui->sbBias->value();
    // The index of a weight depends on the size, so all are written anew. When 3 becomes 5, the
    // middle weight goes from index 4 to 12 but stays in the same box. Boxes that fall outside
    // keep their numbers, which count again if the size grows back.
    filter.values.fill(0);
    for (QSpinBox *cell : cells)
        cell->setEnabled(false);
    forEachCell(filter.size, [&](QSpinBox *cell, int index) {
        cell->setEnabled(true);
        filter.values[index] = cell->value();
    });
    ui->lFilterList->item(current)->setText(filter.name);
    // This class has no showPreview() of its own, so the call leads to the inherited one, which
    // cancels a running preview and starts none.
    onValueChanged();
}

void DlgUserFilter::onAdd()
{
    UserFilterDef filter;
    filter.name = tr("New filter");
    // The filter has to be in file.filters before its row becomes current, since the row change
    // makes showCurrentFilter() read it.
    file.filters << filter;
    ui->lFilterList->addItem(filter.name);
    ui->lFilterList->setCurrentRow(ui->lFilterList->count() - 1);
    ui->leName->setFocus();
    ui->leName->selectAll();
}

void DlgUserFilter::onDelete()
{
    if (current < 0)
        return;
    {
        // While it removes the row, the list still gives the next one its old number.
        const QSignalBlocker blocker(ui->lFilterList);
        file.filters.removeAt(current);
        // takeItem() hands the item over to the caller, who has to delete it.
        delete ui->lFilterList->takeItem(current);
    }
    // Stands in for the blocked signal. When the last filter has gone, the row is -1 and the
    // controls are disabled.
    showCurrentFilter();
}

std::unique_ptr<BitmapProcessBase> DlgUserFilter::createProcess() const
{
    // Needs current >= 0, which the callers check first.
    return createFilterProcess(file.filters[current]);
}

void DlgUserFilter::offerToSave()
{
    // Reached after a cancel, too: edits go into file.filters at once, and cancelling the dialog
    // doesn't take them back.
    if (file.filters == savedFilters)
        return;
    const QPointer<DlgUserFilter> alive = this;
    const auto answer = askUser(parentWidget(), tr("User filter"), tr("Do you want to save changed filter(s)?"));
    // The dialog may go while the question is open, and file with it, so alive is tested first.
    if (alive && answer == QMessageBox::Yes && !file.save())
        showMessage(parentWidget(), tr("User filter"), tr("The filters could not be saved."));
}

bool DlgUserFilter::exec(BitmapViewProcess &edited)
{
    SettingsHelper helper("UserFilterDlg");
    restoreDialogState(helper, this);
    const QPointer<DlgUserFilter> alive = this;
    const bool accepted = execOn(edited);
    if (!alive)
        return false;
    saveDialogState(helper);
    const bool changed = accepted && current >= 0 && finish(*createProcess());
    // The dialog may also have gone during finish(), which can run long work or show a message.
    if (alive)
        offerToSave();
    return changed;
}

#include "moc_dlguserfilter.cpp"
