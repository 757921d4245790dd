/*
 * Lists filter modules by category and runs the chosen one on the picture. exec() scans the
 * configured folders and builds the tree, where each filter row holds an index into filters;
 * selectedFilter() follows it back to the entry. A filter is applied to the edit at once and the
 * dialog stays open, so several can follow one another without previews or finish().
 * BitmapProcessAdobe converts the picture, lets the filter work on a copy, and gives an empty
 * bitmap on failure.
 */
#include "tools/adjust/filterplugins/dlgadobeplugin.h"
#include "ui_dlgadobeplugin.h"

#include "core/settingshelper.h"
#include "libzov/core/pixellayout.h"
#include "tools/adjust/filterplugins/dlgadobeconfigure.h"
#include "tools/adjust/filterplugins/filterpluginhost.h"
#include "views/edit/bitmapprocessbase.h"
#include "views/edit/bitmapviewprocess.h"

namespace {

class BitmapProcessAdobe : public BitmapProcessBase {
public:
    BitmapProcessAdobe(QWidget *window, const FilterPluginEntry &filter)
        : window(window)
        , filter(filter)
    {
    }

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &) override;

private:
    QWidget *const window;
    // A copy, so the process doesn't depend on the dialog's list, which fillPluginTree() replaces.
    const FilterPluginEntry filter;
};

} // namespace

// Filters know 8 bits per sample, in grey, RGB and RGBA.
static Bitmap forFilters(const Bitmap &image)
{
    const Bitmap managed = image.toSrgb();
    const int type = managed.type();
    // Grey passes as it is only with a colour count of 256. Other grey pictures are converted
    // below, as is RGB with 16 bits.
    const bool isGrey = type == ZOV_GREY && managed.colorCount() == 256;
    if (managed.bitsPerComponent() == 8 && (isGrey || type == ZOV_RGB || type == ZOV_RGBA))
        return managed;
    ZovScopedBitmap converted;
    const int mode = zovTrueColorDepth(managed.zovBitmap());
    // A nonzero status means failure and gives an empty bitmap, which process() checks before it
    // calls the filter.
    return zovChangeColorDepth(managed.zovBitmap(), &converted, mode) ? Bitmap() : Bitmap(&converted);
}

Bitmap &BitmapProcessAdobe::process(Bitmap &result, const Bitmap &source, const QRect &)
{
    // The selection is left unused: the filter gets the whole picture.
    const Bitmap working = forFilters(source);
    Bitmap filtered = working;
    // Gives the result its own pixels. Without this the filter would write into the picture it
    // reads from.
    filtered.detach();
    const bool done = !working.isNull() && applyFilterPlugin(window, filter, working.zovBitmap(), filtered.zovBitmap());
    return result = done ? filtered : Bitmap();
}

DlgAdobePlugin::DlgAdobePlugin(QWidget *parent)
    : EditDialog(parent)
    , ui(std::make_unique<Ui::DlgAdobePlugin>())
{
    ui->setupUi(this);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->pbStart, &QPushButton::clicked, this, &DlgAdobePlugin::onStart);
    connect(ui->pbAbout, &QPushButton::clicked, this, &DlgAdobePlugin::onAbout);
    connect(ui->pbConfigure, &QPushButton::clicked, this, &DlgAdobePlugin::onConfigure);
    connect(ui->twList, &QTreeWidget::itemDoubleClicked, this, &DlgAdobePlugin::onStart);
    connect(ui->twList, &QTreeWidget::itemSelectionChanged, this, [this] {
        // There is no filter for a category row or an empty selection, so both buttons are off
        // then.
        for (QPushButton *button : { ui->pbStart, ui->pbAbout })
            button->setEnabled(selectedFilter());
    });
}

DlgAdobePlugin::~DlgAdobePlugin() = default;

bool DlgAdobePlugin::exec(BitmapViewProcess &edited)
{
    SettingsHelper helper("Adobe");
    restoreDialogState(helper, this);
    fillPluginTree(helper.settings().value("current").toString());

    const QPointer<DlgAdobePlugin> alive = this;
    const bool accepted = execOn(edited);
    if (!alive)
        return false;
    saveDialogState(helper);
    // The category is remembered, not the filter. The next exec() opens that branch.
    if (accepted && applied && selectedFilter())
        helper.settings().setValue("current", selectedFilter()->category);
    return accepted && applied;
}

void DlgAdobePlugin::fillPluginTree(const QString &openCategory)
{
    // The old rows hold indexes into the old list, so the tree has to be rebuilt whenever filters
    // is replaced.
    ui->twList->clear();
    QStringList unsafe;
    filters = scanFilterPlugins(DlgAdobeConfigure::folders(), &unsafe);
    QTreeWidgetItem *category = nullptr;
    for (int i = 0; i < filters.size(); ++i) {
        // A branch begins where the category differs from that of the entry before. Entries of A,
        // A, B give two branches, but A, B, A would give three, so the scan has to deliver them
        // grouped.
        if (!category || category->text(0) != filters[i].category) {
            category = new QTreeWidgetItem(ui->twList, { filters[i].category });
            category->setExpanded(filters[i].category == openCategory);
        }
        auto *row = new QTreeWidgetItem(category, { filters[i].name });
        row->setData(0, Qt::UserRole, i);
    }
    ui->lUnsafe->setText(tr("Not used, since others can replace these files:") + '\n' + unsafe.join('\n'));
    ui->lUnsafe->setVisible(!unsafe.isEmpty());
    // The hint is for a scan that found nothing at all, not even files that are left unused.
    ui->lHint->setVisible(filters.isEmpty() && unsafe.isEmpty());
}

const FilterPluginEntry *DlgAdobePlugin::selectedFilter() const
{
    const QTreeWidgetItem *row = ui->twList->selectedItems().value(0);
    // A row without a parent is a category. The pointer leads into filters and holds until that
    // list is replaced.
    return row && row->parent() ? &filters[row->data(0, Qt::UserRole).toInt()] : nullptr;
}

void DlgAdobePlugin::onStart()
{
    const FilterPluginEntry *filter = selectedFilter();
    // A double click on a category row ends here.
    if (!filter)
        return;
    BitmapProcessAdobe process(this, *filter);
    // Works on the edit itself. If the dialog is cancelled later, EditDialog::done() cancels the
    // edit.
    edit->apply(process);
    applied = true;
}

void DlgAdobePlugin::onAbout()
{
    if (const FilterPluginEntry *filter = selectedFilter())
        showPluginAbout(this, FilterPluginEntry(*filter));
}

void DlgAdobePlugin::onConfigure()
{
    const QPointer<DlgAdobeConfigure> dialog = new DlgAdobeConfigure(this);
    // The dialog may go together with its parent while it runs. The pointer is null then, so the
    // tree is left alone and the delete below does nothing.
    if (dialog->exec() && dialog)
        fillPluginTree(QString());
    delete dialog;
}

#include "moc_dlgadobeplugin.cpp"
