// A picture that is drawn with OpenGL and shown without it. A window that could hold an OpenGL
// widget loads the graphics driver when it is made, which costs 50 MB and a quarter of the start;
// this way only films pay for it. GUI thread.
#pragma once

#include <QImage>
#include <QOffscreenSurface>
#include <QOpenGLContext>

#include <memory>

class QOpenGLFramebufferObject;

class OffscreenCanvas {
public:
    OffscreenCanvas();
    ~OffscreenCanvas();

    // False without OpenGL.
    bool makeCurrent();
    // These need the canvas to be current.
    void resize(const QSize &size);
    int frameBuffer() const;
    // OpenGL's first row is the picture's top one.
    const QImage &read();

private:
    QOffscreenSurface surface;
    QOpenGLContext context;
    std::unique_ptr<QOpenGLFramebufferObject> target;
    QImage picture;
};
