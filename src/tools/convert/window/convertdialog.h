// The batch window as a modal dialog.
#pragma once

#include <QDialog>

class DlgConvert;

class ConvertDialog : public QDialog {
    Q_OBJECT

public:
    explicit ConvertDialog(QWidget *parent = nullptr);

    DlgConvert *converter() const { return batch; }

public slots:
    void reject() override;

private:
    DlgConvert *batch;
};

// For these files, and with this script if there is one. The window's settings are stored at the end.
void execConvertDialog(ConvertDialog *dialog, const QStringList &files, const QString &scriptPath = QString());
