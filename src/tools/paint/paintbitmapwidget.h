// The drawing surface with its scroll bars. GUI thread.
#pragma once

#include "tools/paint/paintbitmapview.h"
#include "views/picture/mybitmapwidget.h"

class PaintBitmapWidget : public MyBitmapWidget {
    Q_OBJECT

public:
    explicit PaintBitmapWidget(QWidget *parent = nullptr);

    PaintBitmapView *view() const { return static_cast<PaintBitmapView *>(MyBitmapWidget::view()); }
};
