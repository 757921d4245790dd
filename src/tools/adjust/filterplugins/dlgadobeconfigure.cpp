/*
 * Edits the list of folders stored under pathKey. exec() copies the stored folders into the tree,
 * the buttons change the tree alone, and the whole list is written back when the user accepts.
 * folders() reads the stored list, so its callers don't see a change before that.
 */
#include "tools/adjust/filterplugins/dlgadobeconfigure.h"
#include "ui_dlgadobeconfigure.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "widgets/diskanswer.h"

#include <QFileDialog>
#include <QPointer>

static const char pathKey[] = "Adobe/Path";

DlgAdobeConfigure::DlgAdobeConfigure(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgAdobeConfigure>())
{
    ui->setupUi(this);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgAdobeConfigure::onAdd);
    // Deleting an item takes it out of the tree. selectedItems() returns a list of its own, so the
    // loop isn't disturbed by that.
    connect(ui->pbRemove, &QPushButton::clicked, this, [this] { qDeleteAll(ui->twList->selectedItems()); });
    connect(ui->twList, &QTreeWidget::itemSelectionChanged, this,
        [this] { ui->pbRemove->setEnabled(!ui->twList->selectedItems().isEmpty()); });
}

DlgAdobeConfigure::~DlgAdobeConfigure() = default;

QStringList DlgAdobeConfigure::folders()
{
    // Empty as long as nothing has been stored.
    return AppSettings::instance()->settings().value(pathKey).toStringList();
}

int DlgAdobeConfigure::exec()
{
    SettingsHelper helper("Adobe");
    restoreDialogState(helper, this);
    for (const QString &folder : folders())
        new QTreeWidgetItem(ui->twList, { platform::nativePath(folder) });

    const QPointer<DlgAdobeConfigure> alive = this;
    const int answer = QDialog::exec();
    // The dialog may have been deleted with its parent while it ran, and the tree with it.
    if (!alive)
        return Rejected;
    // Kept after a cancel as well, unlike the folders.
    saveDialogState(helper);
    if (answer != Accepted)
        return answer;
    QStringList paths;
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i)
        paths.append(ui->twList->topLevelItem(i)->text(0));
    // Replaces the former list as a whole. An empty tree stores an empty list, so removing the
    // last folder takes effect, too.
    AppSettings::instance()->settings().setValue(pathKey, paths);
    return answer;
}

void DlgAdobeConfigure::onAdd()
{
    // In an empty tree this asks for index -1 and gets null, hence the test below.
    const QTreeWidgetItem *last = ui->twList->topLevelItem(ui->twList->topLevelItemCount() - 1);
    const QString folder = QFileDialog::getExistingDirectory(
        this, tr("Select a folder"), answeringPlace(last ? last->text(0) : QString()));
    // The folder is empty when the user has cancelled the choice.
    if (!folder.isEmpty())
        new QTreeWidgetItem(ui->twList, { platform::nativePath(platform::withLastSlash(folder)) });
}

#include "moc_dlgadobeconfigure.cpp"
