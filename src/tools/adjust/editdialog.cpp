#include "tools/adjust/editdialog.h"

#include "tools/adjust/latestprocess.h"
#include "views/edit/bitmapprocessbase.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "widgets/cursorscope.h"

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
    previewTimer.setSingleShot(true);
    connect(&previewTimer, &QTimer::timeout, this, [this] { showPreview(); });
}

bool EditDialog::execOn(BitmapViewProcess &edited)
{
    edit = &edited;
    const QPointer<EditDialog> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return false;
    if (!accepted) {
        imageProcess->cancel();
        edit->cancel();
    }
    return accepted;
}

void EditDialog::onValueChanged()
{
    previewTimer.start(0);
}

void EditDialog::showPreview()
{
    imageProcess->cancel();
}

void EditDialog::previewOnImage(std::unique_ptr<BitmapProcessBase> process)
{
    previewTimer.stop();
    if (edit && edit->view())
        imageProcess->start(std::move(process), edit->startImage(), edit->view()->selectionRect());
}

void EditDialog::endPreview()
{
    imageProcess->cancel();
    if (edit && edit->view())
        applyBitmapToView(edit->view(), edit->startImage());
}

bool EditDialog::applyToImage(BitmapProcessBase &process, LatestProcess *preview)
{
    if (!edit->view())
        return false;
    if (!previewTimer.isActive()) {
        const CursorScope cursor(Qt::WaitCursor);
        for (LatestProcess *running : { imageProcess, preview }) {
            const Bitmap result = running ? running->waitForResult() : Bitmap();
            if (result.isNull())
                continue;
            applyBitmapToView(edit->view(), result);
            return true;
        }
    }
    imageProcess->cancel();
    return edit->apply(process);
}

bool EditDialog::finish(BitmapProcessBase &process, LatestProcess *preview)
{
    if (!applyToImage(process, preview)) {
        endPreview();
        QMessageBox::critical(parentWidget(), QCoreApplication::translate("Misc", "Error"),
            QCoreApplication::translate("Misc", "An error occurred during processing!"));
        return false;
    }
    const bool isUnchanged = changesLooks() && edit->view()->bitmap().looksLike(edit->startImage());
    if (isUnchanged)
        endPreview();
    edit->commit();
    if (isUnchanged && !unchangedText.isEmpty())
        QMessageBox::information(parentWidget(), windowTitle(), unchangedText);
    return true;
}

#include "moc_editdialog.cpp"
