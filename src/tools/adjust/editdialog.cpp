/*
 * Runs a dialog that changes a picture while it stays in view, and settles how the edit ends.
 * Previews are calculated by imageProcess from the start image, so they don't add up, and are put
 * on the view as they arrive. A changed value starts previewTimer, which calls the virtual
 * showPreview(). execOn() sets the edit, and before that no preview starts. On a cancel done()
 * ends the edit; after an accept it stays open for finish().
 */
#include "tools/adjust/editdialog.h"

#include "libzov/core/parallel.h"
#include "tools/adjust/latestprocess.h"
#include "views/edit/bitmapprocessbase.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QMessageBox>
#include <QPointer>

EditDialog::EditDialog(QWidget *parent)
    : QDialog(parent)
    , imageProcess(new LatestProcess(this))
{
    connect(imageProcess, &LatestProcess::finished, this, [this](const Bitmap &processed) {
        // An empty result leaves the last picture in sight. The view may have gone while the work
        // ran.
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
    return QDialog::exec() == Accepted && alive;
}

// The picture is as it was as soon as the dialog has closed: at a logout it may be saved before exec() returns.
void EditDialog::done(int result)
{
    if (result != Accepted && edit) {
        // First of all, so that no late preview lands on the restored picture.
        imageProcess->cancel();
        if (qApp->isSavingSession()) {
            // What the user has applied before a logout is asked about with the picture.
            endPreview();
            edit->commit();
        } else {
            edit->cancel();
        }
    }
    QDialog::done(result);
}

void EditDialog::onValueChanged()
{
    // Starting a running timer again still gives one shot. While it is pending, it also tells
    // applyToImage() that the last result is outdated.
    previewTimer.start(0);
}

void EditDialog::showPreview()
{
    imageProcess->cancel();
}

void EditDialog::previewOnImage(std::unique_ptr<BitmapProcessBase> process)
{
    // The process is taken to have the current values, so a pending request is dropped, and the
    // result may serve as the final one.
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
    // With no change pending, a finished preview is the final result. The one for the picture is
    // asked first, then the caller's.
    if (!previewTimer.isActive()) {
        for (const LatestProcess *latest : { imageProcess, preview }) {
            const Bitmap result = latest ? latest->result() : Bitmap();
            if (result.isNull())
                continue;
            applyBitmapToView(edit->view(), result);
            return true;
        }
    }
    // From here on a late preview would overwrite the final result.
    for (LatestProcess *latest : { imageProcess, preview }) {
        if (latest)
            latest->cancel();
    }
    const Bitmap source = edit->startImage();
    const QRect selection = edit->view()->selectionRect();
    const QPointer<EditDialog> alive = this;
    Bitmap result;
    const bool finished = runLongWork(windowTitle(), [&](LongWork &work) {
        // The flag lives in work, so the former one has to be set again before work ends.
        const std::atomic<bool> *before = zovSetStopFlag(&work.stop);
        process.process(result, source, selection);
        zovSetStopFlag(before);
    });
    if (!alive)
        return false;
    // Lets finish() tell a stop by the user, which needs no message, from a failure.
    stoppedByUser = !finished;
    if (!finished || result.isNull() || !edit->view())
        return false;
    applyBitmapToView(edit->view(), result);
    return true;
}

bool EditDialog::finish(BitmapProcessBase &process, LatestProcess *preview)
{
    const QPointer<EditDialog> alive = this;
    if (applyToImage(process, preview)) {
        // An unchanged picture gets its start image back, but the edit is still committed to end
        // it, and the caller sees true.
        const bool isUnchanged = changesLooks() && edit->view()->bitmap().looksLike(edit->startImage());
        if (isUnchanged)
            endPreview();
        edit->commit();
        if (isUnchanged && !unchangedText.isEmpty())
            showMessage(parentWidget(), windowTitle(), unchangedText, QMessageBox::Information);
        return true;
    }
    if (!alive)
        return false;
    endPreview();
    if (stoppedByUser)
        return false;
    showMessage(parentWidget(), QCoreApplication::translate("Misc", "Error"),
        QCoreApplication::translate("Misc", "An error occurred during processing!"), QMessageBox::Critical);
    return false;
}

void EditDialog::fitGround(MyColorButton *ground, const Bitmap &picture)
{
    const QColor color = ground->currentColor();
    // Black and transparent count as automatic: a remembered black turns transparent for a picture
    // with alpha, and transparent turns black for one without. Red, for example, stays.
    if (color == Qt::black || color == QColor(Qt::transparent))
        ground->setCurrentColor(picture.type() & ZOV_ANY_ALPHA ? Qt::transparent : Qt::black);
}

#include "moc_editdialog.cpp"
