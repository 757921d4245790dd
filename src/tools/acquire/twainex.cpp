/*
 * Lets the user pick a scanner by name, and runs a modal dialog that hands each scanned page on
 * through the scanDone signal. Both entry points search for scanners first and give up when there
 * is none. The choice itself is kept by ScanPanel, so the two share only the parent window.
 */
#include "tools/acquire/twainex.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "tools/acquire/scanpanel.h"

#include <QDialogButtonBox>
#include <QInputDialog>

TwainEx::TwainEx(QObject *parent, QWidget *window)
    : QObject(parent)
    , window(window)
{
}

void TwainEx::selectSource()
{
    const QVector<platform::ScannerInfo> scanners = ScanPanel::findScanners(window);
    if (scanners.isEmpty())
        return;
    QStringList names;
    int current = 0;
    for (const platform::ScannerInfo &scanner : scanners) {
        // The name is appended further down, so names.size() is the index that this scanner is
        // about to get.
        if (scanner.device == ScanPanel::rememberedDevice())
            current = names.size();
        // Two of the same kind would look alike.
        const QString name = (scanner.maker + ' ' + scanner.model).simplified();
        names += names.contains(name) ? name + " (" + scanner.device + ')' : name;
    }
    bool accepted = false;
    const QString chosen
        = QInputDialog::getItem(window, tr("Select scanner"), tr("Scanner"), names, current, false, &accepted);
    if (accepted)
        ScanPanel::rememberDevice(scanners[names.indexOf(chosen)].device);
}

void TwainEx::scan()
{
    const QVector<platform::ScannerInfo> scanners = ScanPanel::findScanners(window);
    if (scanners.isEmpty())
        return;
    // The dialog belongs to the window and can be destroyed with it while a nested event loop
    // runs. The QPointer then turns null, which is tested after setScanners and after a scan.
    const QPointer<QDialog> dialog = new QDialog(window);
    dialog->setWindowTitle(tr("Scan"));
    auto *layout = new QVBoxLayout(dialog);
    auto *panel = new ScanPanel(dialog);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Close, dialog);
    buttons->button(QDialogButtonBox::Ok)->setText(tr("&Scan"));
    layout->addWidget(panel);
    layout->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, dialog, [this, dialog, panel] {
        const int pages = panel->scan([this](const Bitmap &page) { emit scanDone(page); });
        if (dialog && pages > 0 && AppSettings::instance()->scanClose)
            dialog->accept();
    });
    restoreDialogSize(dialog, {});
    panel->setScanners(scanners);
    if (dialog)
        dialog->exec();
    delete dialog;
}

#include "moc_twainex.cpp"
