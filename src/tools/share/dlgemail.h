// Asks how files are to be mailed, and sends them. Made for one call of execAndSend(). GUI thread.
#pragma once

#include "image/picturesource.h"
#include "tools/share/email.h"
#include "tools/share/smtpaccount.h"

#include <QDialog>

#include <memory>

class SettingsHelper;
struct MailParameters;

namespace Ui {
class DlgEmail;
}

class DlgEmail : public QDialog {
    Q_OBJECT

public:
    explicit DlgEmail(QWidget *parent = nullptr);
    ~DlgEmail() override;

    // imageOptions: the user may have the pictures resized, converted and stripped first.
    Email::Result execAndSend(const PictureSources &pictures, const QString &recipient, bool imageOptions);

private:
    void restoreSettings(SettingsHelper &helper, bool imageOptions);
    void chooseRecipient(const QString &recipient, int positionWhenNew);
    MailParameters parameters() const;
    // For the user; empty when a mail can go out.
    QString missingText() const;

    void accept() override;
    void onSizeChanged(int index);
    void onSMTP();

    std::unique_ptr<Ui::DlgEmail> ui;
    SmtpAccount account;
};
