#include "views/media/offscreencanvas.h"

#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>

OffscreenCanvas::OffscreenCanvas()
{
    if (!context.create())
        return;
    surface.setFormat(context.format());
    surface.create();
}

OffscreenCanvas::~OffscreenCanvas()
{
    makeCurrent();
    target.reset();
}

bool OffscreenCanvas::makeCurrent()
{
    return context.isValid() && context.makeCurrent(&surface);
}

void OffscreenCanvas::resize(const QSize &size)
{
    if (target && target->size() == size)
        return;
    target = std::make_unique<QOpenGLFramebufferObject>(size);
    picture = QImage(size, QImage::Format_RGBX8888);
}

int OffscreenCanvas::frameBuffer() const
{
    return target ? int(target->handle()) : 0;
}

const QImage &OffscreenCanvas::read()
{
    if (!picture.isNull() && target->bind())
        context.functions()->glReadPixels(
            0, 0, picture.width(), picture.height(), GL_RGBA, GL_UNSIGNED_BYTE, picture.bits());
    return picture;
}
