// A dialog that works on an edit in progress of the shown picture. It can show its result on the picture while the
// user still chooses.
#pragma once

#include <QDialog>
#include <QTimer>

#include <memory>

class BitmapProcessBase;
class BitmapViewProcess;
class LatestProcess;

class EditDialog : public QDialog {
    Q_OBJECT

public:
    explicit EditDialog(QWidget *parent);

    using QDialog::exec;
    // Runs once. True when the user accepted and the picture is changed; else it is as it was.
    virtual bool exec(BitmapViewProcess &edit) = 0;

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

    // Shows the final result. A preview with the same values, be it on the picture or in `preview`, may have it already.
    // Else the work can be stopped when it takes long.
    bool applyToImage(BitmapProcessBase &process, LatestProcess *preview = nullptr);
    // Ends the edit with this change. When it fails, the user is told, and the picture stays as it was.
    bool finish(BitmapProcessBase &process, LatestProcess *preview = nullptr);

    BitmapViewProcess *edit = nullptr;

private:
    LatestProcess *imageProcess;
    bool stoppedByUser = false;
    QTimer previewTimer;
};
