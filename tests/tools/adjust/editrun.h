// A picture in a view with a full undo stack, and a user in the dialog that edits it.
#pragma once

#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tools/adjust/editdialog.h"
#include "views/edit/bitmapprocesses.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"

#include <QDialogButtonBox>
#include <QMessageBox>
#include <QPushButton>

namespace testing {

// Callers set up one EditRun per picture, call run() with a new dialog, then inspect view, stack
// and messages. Several runs may follow each other on the same picture.
class EditRun {
public:
    explicit EditRun(const Bitmap &picture)
    {
        stack.view = &view;
        stack.setUndoLimit(5);
        view.setBitmap(QString("picture"), picture, ZovFileInfo());
        // An even number of negatives restores the colours, so the picture looks as given while
        // the stack stands at 4, one step below its limit.
        for (int i = 0; i < 4; ++i) {
            ZovBitmapProcess negative(zovNegate);
            BitmapViewProcess(&view, &stack).apply(negative);
        }
    }

    // Answers what the dialog answers. Questions are answered with Yes; messages are closed, and counted.
    bool run(EditDialog *dialog, const std::function<void()> &use, QDialogButtonBox::StandardButton button)
    {
        // The dialog is deleted on return, so callers must not touch their pointer after run().
        const std::unique_ptr<EditDialog> owner(dialog);
        QObject user;
        // Both helpers are set up before exec(), which blocks until the dialog closes. The button
        // is pressed only after use() is through.
        whenShown<EditDialog>(&user, [=](EditDialog *) {
            use();
            dialog->findChild<QDialogButtonBox *>("buttonBox")->button(button)->click();
        });
        whileShown<QMessageBox>(&user, [this](QMessageBox *box) {
            // A question is answered here and leaves the counter alone.
            if (QAbstractButton *yes = box->button(QMessageBox::Yes))
                return yes->click();
            ++messages;
            box->reject();
        });
        BitmapViewProcess edit(&view, &stack);
        return dialog->exec(edit);
    }

    QImage shown() const { return view.bitmap().toImage(); }

    MyBitmapView view;
    BitmapUndoStack stack;
    // Adds up over all runs of this object; run() does not reset it.
    int messages = 0;
};

// One of each kind that a file can hold.
inline QList<QPair<const char *, Bitmap>> everyKindOfPicture()
{
    const Bitmap photo = Bitmap::fromImage(quadrants(64, 48));
    const auto converted = [&](int mode) {
        ZovScopedBitmap result;
        zovChangeColorDepth(photo.zovBitmap(), &result, mode);
        return Bitmap(&result);
    };
    const auto loaded = [&](const char *file) {
        Bitmap picture;
        picture.load(dataPath(file));
        // Brings the file to the size of the other kinds, 64 x 48. Nearest neighbour copies pixels
        // and so mixes no new colours.
        zovResize(picture.zovBitmap(), nullptr, photo.width(), photo.height(), ZOV_RESIZE_NEAREST);
        return picture;
    };
    Bitmap transparent = converted(ZOV_TO_8_COLORS);
    // The changed palette takes effect only through setPalette(); from then on pixels with index 1
    // are transparent.
    BitmapPalette palette = transparent.palette();
    palette.transparentIndex = 1;
    transparent.setPalette(palette);
    return { { "true colour", photo }, { "with alpha", converted(ZOV_TO_RGBA) }, { "binary", converted(ZOV_TO_BINARY) },
        { "16 greys", converted(ZOV_TO_4_GREYS + 2) }, { "greys", converted(ZOV_TO_4_GREYS + 7) },
        { "colour map", converted(ZOV_TO_8_COLORS) }, { "transparent colour", transparent },
        { "16 bits", loaded("read/png/rgb16.png") }, { "print colours", loaded("read/jpeg/cmyk.jpg") } };
}

} // namespace testing
