// A dialog that works on an edit in progress of the shown picture. It can show its result on the picture while the
// user still chooses.
#pragma once

#include <QDialog>
#include <QTimer>

#include <memory>

class Bitmap;
class BitmapProcessBase;
class BitmapViewProcess;
class LatestProcess;
class MyColorButton;

class EditDialog : public QDialog {
    Q_OBJECT

public:
    explicit EditDialog(QWidget *parent);

    using QDialog::exec;
    // Runs once. False when the user cancelled or the change failed; then the picture is as it was.
    virtual bool exec(BitmapViewProcess &edit) = 0;
    // For users who would look for a change in vain.
    void setUnchangedText(const QString &text) { unchangedText = text; }
    void done(int result) override;

protected:
    // Runs the dialog. False when it was cancelled, or has gone together with its window: then the edit is over.
    bool execOn(BitmapViewProcess &edited);

    // To be called when the user has changed a value. Several changes at once lead to one call of showPreview().
    void onValueChanged();
    // The last preview no longer has the user's values. This leaves it in sight.
    virtual void showPreview();

    // Operations start from the picture as it was, and run in the background until the user is content.
    void previewOnImage(std::unique_ptr<BitmapProcessBase> process);
    void endPreview();

    // Shows the final result. A preview with the same values, be it on the picture or in `preview`, may have it
    // already. Else the work can be stopped when it takes long.
    bool applyToImage(BitmapProcessBase &process, LatestProcess *preview = nullptr);
    // Ends the edit with this change. When it fails, the user is told, and the picture stays as it was. So it does when
    // every pixel is as before: another save would only cost quality.
    bool finish(BitmapProcessBase &process, LatestProcess *preview = nullptr);

    // Around a transparent picture the ground begins transparent, too, else black. Other colours are the user's choice.
    static void fitGround(MyColorButton *ground, const Bitmap &picture);

    // False where the user may want the same pixels in another form.
    virtual bool changesLooks() const { return true; }

    BitmapViewProcess *edit = nullptr;

private:
    QString unchangedText;
    LatestProcess *imageProcess;
    bool stoppedByUser = false;
    QTimer previewTimer;
};
