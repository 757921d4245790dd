#include "tools/share/dlgemail.h"
#include "ui_dlgemail.h"

#include "core/settingshelper.h"
#include "platform/mail.h"
#include "tools/share/dlgemailsettings.h"
#include "tools/share/email.h"
#include "tools/share/mailattachments.h"
#include "tools/share/qxtmailmessage.h"
#include "widgets/notice.h"

DlgEmail::DlgEmail(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgEmail>())
{
    ui->setupUi(this);
    connect(ui->cbSize, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgEmail::onSizeChanged);
    connect(ui->cbConvert, &QCheckBox::toggled, ui->lQuality, &QWidget::setEnabled);
    connect(ui->cbConvert, &QCheckBox::toggled, ui->sbQuality, &QWidget::setEnabled);
    connect(ui->cbUseClient, &QCheckBox::toggled, ui->pbSMTP, &QWidget::setDisabled);
    connect(ui->pbSMTP, &QPushButton::clicked, this, &DlgEmail::onSMTP);
}

DlgEmail::~DlgEmail() = default;

Email::Result DlgEmail::execAndSend(const PictureSources &pictures, const QString &recipient, bool imageOptions)
{
    account.load("SMTP");
    SettingsHelper helper("Email");
    restoreSettings(helper, imageOptions);
    chooseRecipient(recipient, 0);
    ui->cbRecipient->lineEdit()->selectAll();

    const QPointer<DlgEmail> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return Email::NotSent;
    if (accepted)
        chooseRecipient(ui->cbRecipient->currentText(), ui->cbRecipient->count());
    account.save("SMTP");
    saveDialogState(helper);
    helper.setComboHistory(ui->cbRecipient, "recipient");
    return accepted ? Email(parentWidget()).send(pictures, parameters(), SmtpAccount(account)) : Email::NotSent;
}

void DlgEmail::restoreSettings(SettingsHelper &helper, bool imageOptions)
{
    ui->cbRecipient->addItems(helper.settings().value("recipient").toStringList());
    helper.pairs = {
        { ui->leSubject, "subject" },
        { ui->teText, "text" },
        { ui->cbUseClient, "default", false },
        { ui->cbZIP, "useArchive", false },
    };
    if (imageOptions) {
        helper.addPair({ ui->cbSize, "size", 0 });
        helper.addPair({ ui->sbWidth, "width", 1024 });
        helper.addPair({ ui->sbHeight, "height", 768 });
        helper.addPair({ ui->cbConvert, "useJPEG", false });
        helper.addPair({ ui->sbQuality, "quality", 80 });
        helper.addPair({ ui->cbDelMetadata, "delMeta", false });
    }
    ui->gbSettings->setVisible(imageOptions);
    restoreDialogState(helper, this);
}

void DlgEmail::chooseRecipient(const QString &recipient, int positionWhenNew)
{
    if (recipient.isEmpty())
        return;
    if (ui->cbRecipient->findText(recipient) < 0)
        ui->cbRecipient->insertItem(positionWhenNew, recipient);
    ui->cbRecipient->setCurrentIndex(ui->cbRecipient->findText(recipient));
}

MailParameters DlgEmail::parameters() const
{
    MailParameters parameters;
    parameters.useDefaultClient = ui->cbUseClient->isChecked();
    parameters.recipient = ui->cbRecipient->currentText();
    parameters.subject = ui->leSubject->text();
    parameters.text = ui->teText->toPlainText();
    parameters.sizeChoice = qMax(0, ui->cbSize->currentIndex());
    parameters.convertToJpeg = ui->cbConvert->isChecked();
    parameters.deleteMetadata = ui->cbDelMetadata->isChecked();
    parameters.width = ui->sbWidth->value();
    parameters.height = ui->sbHeight->value();
    parameters.quality = ui->sbQuality->value();
    parameters.zip = ui->cbZIP->isChecked();
    return parameters;
}

QString DlgEmail::missingText() const
{
    const bool hasClient = platform::mailClientAvailable();
    if (ui->cbUseClient->isChecked()) { // it asks for what it needs
        return hasClient
            ? QString()
            : tr("No mail program was found. Untick \"Use default mail client\", and enter your mail server "
                 "under \"SMTP settings...\".");
    }
    if (account.server.isEmpty()) {
        const QString text = tr("No mail server is set. Enter yours under \"SMTP settings...\".");
        return hasClient ? text + ' ' + tr("Or tick \"Use default mail client\" to send with your mail program.")
                         : text;
    }
    // A server that can't deliver the mail tells it to this address.
    if (account.address.isEmpty())
        return tr("Enter your address under \"SMTP settings...\".");
    return splitMailAddresses(ui->cbRecipient->currentText()).isEmpty() ? tr("Enter a recipient.") : QString();
}

void DlgEmail::accept()
{
    const QString missing = missingText();
    if (missing.isEmpty())
        QDialog::accept();
    else
        showMessage(this, tr("Email"), missing, QMessageBox::Information);
}

void DlgEmail::onSizeChanged(int index)
{
    const QList<QWidget *> customSize = { ui->lWidth, ui->sbWidth, ui->lHeight, ui->sbHeight };
    for (QWidget *widget : customSize)
        widget->setEnabled(index == MailParameters::Custom);
}

void DlgEmail::onSMTP()
{
    QPointer<DlgEmailSettings> dialog = new DlgEmailSettings(account, this);
    if (dialog->exec() == Accepted && dialog)
        account = dialog->account();
    delete dialog;
}

#include "moc_dlgemail.cpp"
