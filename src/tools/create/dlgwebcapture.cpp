/*
 * Asks for a web address and a width, offering the addresses used before, of which ten are kept.
 * The caller's variables are written only after the user has accepted.
 */
#include "tools/create/dlgwebcapture.h"
#include "ui_dlgwebcapture.h"

#include "core/settingshelper.h"

#include <QCompleter>
#include <QPointer>

static const int historyLength = 10;

DlgWebCapture::DlgWebCapture(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgWebCaptureClass>())
{
    ui->setupUi(this);
}

DlgWebCapture::~DlgWebCapture() = default;

bool DlgWebCapture::getUrlAndWidth(QString &url, int &width)
{
    SettingsHelper helper("WebCapture");
    helper.addPair({ ui->sbWidth, "width", 512 });
    restoreDialogState(helper, this);
    ui->cbUrl->addItems(helper.settings().value("url").toStringList());
    ui->cbUrl->completer()->setCompletionPrefix("\n"); // else the first Return would complete the selected text
    ui->cbUrl->lineEdit()->selectAll();
    const QPointer<DlgWebCapture> alive = this;
    // The dialog may die inside exec(), so the pointer is tested afterwards and before any member
    // is used.
    if (exec() != Accepted || !alive)
        return false;
    saveDialogState(helper);
    helper.setComboHistory(ui->cbUrl, "url", historyLength);
    url = ui->cbUrl->currentText();
    width = ui->sbWidth->value();
    return true;
}

bool runWebCaptureDialog(QWidget *parent, QString &url, int &width)
{
    const QPointer<DlgWebCapture> dialog = new DlgWebCapture(parent);
    const bool accepted = dialog->getUrlAndWidth(url, width);
    // If the parent has already destroyed the dialog, the QPointer is null and the delete does
    // nothing. A plain pointer would delete it twice.
    delete dialog;
    return accepted;
}
