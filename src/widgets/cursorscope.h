// The mouse pointer has this shape everywhere in the program while the object lives. GUI thread.
#pragma once

#include <QGuiApplication>

class CursorScope {
public:
    explicit CursorScope(Qt::CursorShape shape) { QGuiApplication::setOverrideCursor(shape); }
    ~CursorScope() { QGuiApplication::restoreOverrideCursor(); }
    Q_DISABLE_COPY_MOVE(CursorScope)
};
