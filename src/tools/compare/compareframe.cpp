#include "tools/compare/compareframe.h"

#include "core/viewsettings.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "views/picture/viewappearance.h"

#include <QToolBar>

namespace {
class LinkedView : public MyBitmapView {
public:
    using MyBitmapView::MyBitmapView;

protected:
    // The other views are resized too. Only what the user does is passed on to them.
    void resizeEvent(QResizeEvent *event) override
    {
        {
            const QSignalBlocker blocker(this);
            MyBitmapView::resizeEvent(event);
        }
        if (hasImage() && fitMode() != NoFit)
            emit zoomChanged(int(zoomX() * 100));
    }
};
} // namespace

void applyCompareSettings(MyBitmapView *view)
{
    const ViewSettings *settings = ViewSettings::instance();
    view->setBackgroundColor(settings->backColor);
    view->setUseChecker(settings->useChecker);
    view->setCheckerboard(settings->checkerColor1, settings->checkerColor2, settings->checkBoardSize);
    view->setGamma(settings->useGamma ? settings->gamma : 1);
    applyZoomSettings(view, *settings);
    view->setButtonAction(0, MyBitmapView::PanAction);
}

CompareFrame::CompareFrame(QWidget *parent)
    : QFrame(parent)
    , bar(new QToolBar(this))
    , host(new MyBitmapWidget(this))
{
    setFrameStyle(QFrame::Box | QFrame::Plain);
    setLineWidth(2);
    setAutoFillBackground(true);
    setMarked(false);
    bar->setIconSize(QSize(16, 16));
    host->setView(new LinkedView(host));
    host->setScrollBarsHidden(ViewSettings::instance()->hideScrollbar);
    applyCompareSettings(view());
    GridSettings grid;
    view()->setGridSettings(loadDefaultGrid(grid));

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(host, 1);
}

MyBitmapView *CompareFrame::view() const
{
    return host->view();
}

void CompareFrame::setMarked(bool on)
{
    // White, but not under the dark themes, where it would outshine the mark.
    QPalette colors;
    colors.setColor(QPalette::WindowText, on ? markColor() : colors.color(QPalette::Base));
    setPalette(colors);
}

void CompareFrame::mousePressEvent(QMouseEvent *event)
{
    QFrame::mousePressEvent(event);
    emit mousePressed(this, event->button());
}

void CompareFrame::mouseReleaseEvent(QMouseEvent *event)
{
    QFrame::mouseReleaseEvent(event);
    emit mouseReleased(this, event->button());
}

#include "moc_compareframe.cpp"
