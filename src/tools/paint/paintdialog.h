// The window of the paint editor. Runs once; GUI thread.
#pragma once

#include "core/unsavedwork.h"
#include "image/bitmap.h"

#include <QDialog>

class PaintWidget;

class PaintDialog : public QDialog {
    Q_OBJECT

public:
    explicit PaintDialog(QWidget *parent);

    // The picture with the drawing in it, or null when the user has cancelled or drawn nothing.
    Bitmap edit(const QString &path, const Bitmap &image);

public slots:
    void accept() override;
    // Asks before a drawing is lost.
    void reject() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void onTitleChange(const QString &title) { setWindowTitle(title); }

    PaintWidget *panel;
    const UnsavedWork unsavedWork;
    Bitmap result;
};
