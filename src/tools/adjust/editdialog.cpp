#include "tools/adjust/editdialog.h"

#include "tools/adjust/latestprocess.h"
#include "views/edit/bitmapprocessbase.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"

#include <QMessageBox>
#include <QPointer>

EditDialog::EditDialog(QWidget *parent)
    : QDialog(parent)
    , imageProcess(new LatestProcess(this))
{
    connect(imageProcess, &LatestProcess::finished, this, [this](const Bitmap &processed) {
        if (!processed.isNull() && edit && edit->view())
            applyBitmapToView(edit->view(), processed);
    });
}

bool EditDialog::execOn(BitmapViewProcess &edited)
{
    edit = &edited;
    const QPointer<EditDialog> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return false;
    imageProcess->cancel();
    if (!accepted)
        edit->cancel();
    return accepted;
}

void EditDialog::previewOnImage(std::unique_ptr<BitmapProcessBase> process)
{
    if (edit && edit->view())
        imageProcess->start(std::move(process), edit->startImage(), edit->view()->selectionRect());
}

void EditDialog::endPreview()
{
    imageProcess->cancel();
    if (edit && edit->view())
        applyBitmapToView(edit->view(), edit->startImage());
}

bool EditDialog::finish(BitmapProcessBase &process)
{
    if (edit->apply(process)) {
        edit->commit();
        return true;
    }
    endPreview();
    QMessageBox::critical(parentWidget(), QCoreApplication::translate("Misc", "Error"),
        QCoreApplication::translate("Misc", "An error occurred during processing!"));
    return false;
}

#include "moc_editdialog.cpp"
