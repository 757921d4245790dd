#include "tools/convert/window/convertdialog.h"

#include "platform/processend.h"
#include "tools/convert/window/dlgconvert.h"

#include <QPointer>
#include <QVBoxLayout>

ConvertDialog::ConvertDialog(QWidget *parent)
    : QDialog(parent,
        Qt::Dialog | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , batch(new DlgConvert(this))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(batch);
    setWindowTitle(batch->windowTitle());
    connect(batch, &DlgConvert::titleChangeRequest, this, &QWidget::setWindowTitle);
    connect(batch, &DlgConvert::rejected, this, &ConvertDialog::reject);
}

// A slip on the Esc key is not to end the work of an hour.
void ConvertDialog::reject()
{
    if (platform::ProcessEnd::isRequested() || !batch->askCancelRun())
        QDialog::reject();
}

void execConvertDialog(ConvertDialog *dialog, const QStringList &files, const QString &scriptPath)
{
    const QPointer<ConvertDialog> alive = dialog;
    dialog->converter()->addFiles(files, scriptPath);
    if (alive)
        dialog->exec();
    if (alive)
        dialog->converter()->saveSettings();
}

#include "moc_convertdialog.cpp"
