#include "tools/share/dlgemailsettings.h"

#include "core/settingshelper.h"
#include "ui_dlgemailsettings.h"

DlgEmailSettings::DlgEmailSettings(const SmtpAccount &account, QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgEmailSettings>())
{
    ui->setupUi(this);
    ui->leAddress->setText(account.address);
    ui->leServer->setText(account.server);
    ui->sbPort->setValue(account.port);
    ui->cbSecure->setChecked(account.secure);
    ui->gbLogin->setChecked(account.auth == SmtpAccount::UserAndPassword);
    ui->leUser->setText(account.user);
    ui->lePassword->setText(account.password);
    ui->gbProxy->setChecked(account.proxy != SmtpAccount::NoProxy);
    ui->cbProxyType->setCurrentIndex(account.proxy == SmtpAccount::Socks5Proxy ? 0 : 1);
    ui->leProxyServer->setText(account.proxyServer);
    ui->sbProxyPort->setValue(account.proxyPort);
    ui->leProxyUser->setText(account.proxyUser);
    ui->leProxyPassword->setText(account.proxyPassword);
    restoreDialogSize(this, {});
}

DlgEmailSettings::~DlgEmailSettings() = default;

SmtpAccount DlgEmailSettings::account() const
{
    SmtpAccount account;
    account.address = ui->leAddress->text().trimmed();
    account.server = ui->leServer->text().trimmed();
    account.port = ui->sbPort->value();
    account.secure = ui->cbSecure->isChecked();
    account.auth = ui->gbLogin->isChecked() ? SmtpAccount::UserAndPassword : SmtpAccount::NoLogin;
    account.user = ui->leUser->text();
    account.password = ui->lePassword->text();
    if (ui->gbProxy->isChecked())
        account.proxy = ui->cbProxyType->currentIndex() == 0 ? SmtpAccount::Socks5Proxy : SmtpAccount::HttpProxy;
    account.proxyServer = ui->leProxyServer->text().trimmed();
    account.proxyPort = ui->sbProxyPort->value();
    account.proxyUser = ui->leProxyUser->text();
    account.proxyPassword = ui->leProxyPassword->text();
    return account;
}
