#include "tools/share/dlgplugins.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/product.h"
#include "core/settingshelper.h"
#include "tools/share/addoninstall.h"
#include "tools/share/customtreewidgetitem.h"
#include "ui_dlgplugins.h"
#include "widgets/notice.h"

#include <QNetworkReply>
#include <QPushButton>

DlgPlugins::DlgPlugins(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgPluginsClass>())
{
    ui->setupUi(this);
    abortButton = ui->buttonBox->addButton(tr("Abort"), QDialogButtonBox::ActionRole);
    offerAbort(false);
    connect(abortButton, &QPushButton::clicked, this, [this] { install->abort(); });
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &DlgPlugins::reject);
}

DlgPlugins::~DlgPlugins() = default;

void DlgPlugins::execDialog()
{
    SettingsHelper helper("Plugins");
    restoreDialogState(helper, this);
    downloadCatalogue();
    const QPointer<DlgPlugins> alive = this;
    exec();
    if (alive)
        saveDialogState(helper);
}

void DlgPlugins::offerAbort(bool installing)
{
    QPushButton *const cancelButton = ui->buttonBox->button(QDialogButtonBox::Cancel);
    abortButton->setVisible(installing);
    cancelButton->setVisible(!installing);
    // The Tab key would end at the hidden one.
    ui->buttonBox->setFocusProxy(installing ? abortButton : cancelButton);
}

QString DlgPlugins::folderOf(const AddOnEntry &entry)
{
    return entry.isPlugIn ? AppSettings::instance()->userPlugInsFolder() : AppSettings::instance()->userAddOnsFolder();
}

// Without one, both lists stay empty.
void DlgPlugins::downloadCatalogue()
{
    QUrl url = product::address(product::AddonServer);
    url.setPath("/PlugIns/Vistoria/plugins.json");
    if (!isTrustedAddress(url)) {
        qWarning("Error: the add-on server needs an address with https");
        return;
    }
    QNetworkReply *reply = getTrusted(network, url);
    connect(reply, &QNetworkReply::finished, this, [this, reply] {
        reply->deleteLater();
        if (reply->error() != QNetworkReply::NoError) {
            qWarning("Error: %s", qPrintable(reply->errorString()));
            return;
        }
        const QVector<AddOnEntry> entries = parseCatalogue(reply->readAll());
        fillTree(ui->twAddons, entries);
        fillTree(ui->twPlugins, entries);
    });
}

void DlgPlugins::fillTree(QTreeWidget *tree, const QVector<AddOnEntry> &entries)
{
    for (const AddOnEntry &entry : entries) {
        if (entry.package.isEmpty() || entry.isPlugIn != (tree == ui->twPlugins))
            continue;
        auto *item
            = new QTreeWidgetItem(tree, { QString(), entry.description.isEmpty() ? entry.name : entry.description });
        auto *row = new CustomTreeWidgetItem(entry, readInstalledNames(folderOf(entry)).contains(entry.name));
        item->setSizeHint(0, row->sizeHint());
        item->setToolTip(1, plainToolTip(entry.name + ' ' + entry.version));
        tree->setItemWidget(item, 0, row);
        connect(row, &CustomTreeWidgetItem::downloadRequested, this, &DlgPlugins::onDownloadRequested);
    }
    tree->resizeColumnToContents(0);
}

void DlgPlugins::onDownloadRequested(CustomTreeWidgetItem *row)
{
    queue.append(row);
    checkDownloads();
}

void DlgPlugins::checkDownloads()
{
    if (install)
        return;
    offerAbort(!queue.isEmpty());
    if (queue.isEmpty())
        return;
    CustomTreeWidgetItem *row = queue.takeFirst();
    install = std::make_unique<AddOnInstall>(row->entry, folderOf(row->entry));
    connect(install.get(), &AddOnInstall::progress, row, &CustomTreeWidgetItem::updateProgressBar);
    connect(install.get(), &AddOnInstall::finished, this,
        [this, row](bool downloaded, const QString &reason) { onFinished(row, downloaded, reason); });
}

void DlgPlugins::onFinished(CustomTreeWidgetItem *row, bool downloaded, const QString &reason)
{
    install.release()->deleteLater(); // it is calling us
    if (reason.isEmpty()) {
        row->setInstalled();
    } else {
        row->offerAgain();
        const QPointer<DlgPlugins> alive = this;
        showMessage(this, downloaded ? "Install Error" : "Download Error", "Error: " + reason, QMessageBox::Critical);
        if (!alive)
            return;
    }
    checkDownloads();
}

#include "moc_dlgplugins.cpp"
