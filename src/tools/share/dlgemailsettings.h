// The form for an SMTP account. GUI thread.
#pragma once

#include "tools/share/smtpaccount.h"

#include <QDialog>

#include <memory>

namespace Ui {
class DlgEmailSettings;
}

class DlgEmailSettings : public QDialog {
public:
    DlgEmailSettings(const SmtpAccount &account, QWidget *parent);
    ~DlgEmailSettings() override;

    SmtpAccount account() const;

private:
    std::unique_ptr<Ui::DlgEmailSettings> ui;
};
