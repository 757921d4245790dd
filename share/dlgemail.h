// Asks how files are to be mailed, and sends them. Made for one call of execAndSend(). GUI thread.
#pragma once

#include <QDialog>

class DlgEmail : public QDialog {
public:
    explicit DlgEmail(QWidget *parent = nullptr);
    ~DlgEmail() override;

    // imageOptions: the user may have the pictures resized, converted and stripped first.
    void execAndSend(const QStringList &files, const QString &recipient, bool imageOptions);
};
