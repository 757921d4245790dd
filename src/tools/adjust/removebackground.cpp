/*
 * Passes the picture's pixels to a function from an add-on library and turns the mask it hands
 * back into an edit. The mask comes through a callback during that call, and the process that uses
 * it keeps only the pointer, so the edit is applied inside the callback.
 */
#include "tools/adjust/removebackground.h"

#include "core/appsettings.h"
#include "platform/components.h"
#include "platform/module.h"
#include "views/edit/bitmapprocesses.h"
#include "views/edit/bitmapviewprocess.h"
#include "widgets/cursorscope.h"
#include "widgets/notice.h"

#include <QMessageBox>

#include <functional>

namespace {

// One byte for each pixel becomes the alpha channel.
class BitmapProcessRemove : public LibraryProcess {
public:
    // Borrows the mask, which must have a row of stride bytes for each row of the picture.
    BitmapProcessRemove(const uchar *mask, int stride)
        : mask(mask)
        , stride(stride)
    {
    }

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) override
    {
        // Gives the target its four bytes a pixel, on which the loop below relies.
        if (int status = zovChangeColorDepth(source, target, ZOV_TO_RGBA))
            return status;
        // The mask replaces any alpha from the source. With a stride of 640, pixel 2 of row 1
        // takes mask byte 642 and sets byte 11 of its target row. The qint64 keeps the offsets of
        // large pictures from overflowing.
        for (int y = 0; y < target->height; ++y) {
            uchar *pixel = target->data + qint64(y) * target->bytesPerLine;
            for (int x = 0; x < target->width; ++x)
                pixel[4 * x + 3] = mask[qint64(y) * stride + x];
        }
        return ZOV_OK;
    }

    const uchar *const mask;
    const int stride;
};

// What the add-on exports as "remBg". It calls the function with the mask before it returns.
using MaskReceiver = std::function<void(const unsigned char *mask, int stride, int count)>;
using RemoveFunction = void(const std::wstring &folder, const unsigned char *pixels, int width, int height,
    int bytesPerPixel, int bytesPerLine, const MaskReceiver &receive);

} // namespace

static QString addOnPath()
{
    return platform::findLibrary(AppSettings::instance()->userAddOnsFolder(), "BackgroundRemover.dll");
}

void removeBackground(QWidget *parent, BitmapViewProcess &edit)
{
    const Bitmap image = edit.startImage();
    platform::Module module;
    // Stays null when the library doesn't open, which leads to the message below.
    RemoveFunction *remove = nullptr;
    if (module.open(addOnPath()))
        module.resolve(remove, "remBg");
    if (!remove) {
        showMessage(parent, QObject::tr("Background remover"),
            QObject::tr("Please install it by using Tools › Plugins"), QMessageBox::Critical);
        return;
    }
    const bool isPlain = image.type() == ZOV_RGB && image.bitsPerComponent() == 8;
    // Has to live until the add-on returns, since that works on the pixels through a bare pointer.
    const Bitmap rgb = isPlain ? image : image.toRgb();
    if (rgb.isNull())
        return;
    const CursorScope cursor(Qt::WaitCursor);
    (*remove)(AppSettings::instance()->userAddOnsFolder().toStdWString(), rgb.bits(), rgb.width(), rgb.height(),
        rgb.bytesPerPixel(), rgb.bytesPerLine(), [&](const uchar *mask, int stride, int) {
            // With a shorter stride, run() would read into the next row, and past the end in the
            // last one.
            if (!mask || stride < rgb.width())
                return;
            BitmapProcessRemove process(mask, stride);
            edit.apply(process);
        });
}
