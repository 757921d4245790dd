#include "tools/paint/paintbitmapwidget.h"

#include "core/viewsettings.h"
#include "views/picture/viewappearance.h"

PaintBitmapWidget::PaintBitmapWidget(QWidget *parent)
    : MyBitmapWidget(parent)
{
    setView(new PaintBitmapView(this));
    const ViewSettings &settings = *ViewSettings::instance();
    applyZoomSettings(view(), settings);
    view()->setBackgroundColor(settings.backColor);
    GridSettings grid;
    view()->setGridSettings(loadDefaultGrid(grid));
}

#include "moc_paintbitmapwidget.cpp"
