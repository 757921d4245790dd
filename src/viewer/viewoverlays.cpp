#include "viewer/viewoverlays.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "items/model/itemdata.h"
#include "items/templates/templatedata.h"
#include "metadata/xmp/xmppackets.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewfilelist.h"
#include "views/picture/mybitmapview.h"

class ViewPanelRating : public QWidget {
public:
    explicit ViewPanelRating(QWidget *parent)
        : QWidget(parent)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        resize(2 * side, side);
    }

    void setMarks(int newRating, int newLabel)
    {
        if (std::exchange(marks, { newRating, newLabel }) != marks)
            update();
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (marks.second)
            namedIcon(QString("label%1.png").arg(marks.second)).paint(&painter, 0, 0, side, side);
        if (marks.first)
            namedIcon(QString("rating%1.png").arg(marks.first)).paint(&painter, side, 0, side, side);
    }

    static const int side = 20;
    std::pair<int, int> marks; // rating and label
};

ViewOverlays::ViewOverlays(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
    , ratingPanel(new ViewPanelRating(window->bitmapView()))
{
    window->bitmapView()->installEventFilter(this);
}

bool ViewOverlays::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        placeRatingPanel();
    return false;
}

// In the corner that the information leaves free.
void ViewOverlays::placeRatingPanel()
{
    const int right = ratingPanel->parentWidget()->width() - ratingPanel->width();
    ratingPanel->move(settings().infoPosition == 0 ? right : 0, 0);
}

void ViewOverlays::setSettings(const ViewSettings &settings)
{
    preview = &settings == ViewSettings::instance() ? std::nullopt : std::optional(settings);
}

void ViewOverlays::update()
{
    const ItemData *item = window->currentItem();
    ratingPanel->setMarks(item ? item->rating() : 0, item ? item->colorLabel() : 0);
    ratingPanel->setVisible(settings().showRating);
    placeRatingPanel();
    if (window->bitmapView()->isInfoVisible())
        updateInfo();
}

void ViewOverlays::updateInfo()
{
    const auto fill = [window = window](TemplateData &data) {
        data.listIndex = window->files()->currentIndex();
        data.listCount = window->files()->fileCount();
        const ItemData *item = window->currentItem();
        if (!item)
            return;
        data.catalogImageId = item->imageId();
        data.ratingAndLabel = item->ratingAndLabel();
        data.annotation = item->description();
        data.flags |= TemplateData::HasAnnotation | TemplateData::HasRatingAndLabel;
        if (item->isTagged())
            data.flags |= TemplateData::IsTagged;
        // Until the item has been read, the comment of the image itself stands in.
        data.commentText = item->comment();
        if (!data.commentText.isEmpty())
            data.flags |= TemplateData::HasCommentText;
    };
    const ViewSettings &shown = settings();
    window->bitmapView()->setInfoOverlay(shown.infoTemplate, shown.infoColor, shown.infoBackColor, shown.infoOpacity,
        shown.infoFont, shown.infoPosition, shown.infoHTMLTags, shown.infoStretch, fill);
}

void ViewOverlays::setInfoVisible(bool visible)
{
    if (visible)
        updateInfo();
    window->bitmapView()->setInfoVisible(visible);
    window->scheduleUpdate();
}

void ViewOverlays::updateRegions()
{
    MyBitmapView *view = window->bitmapView();
    const bool wanted = ViewSettings::instance()->showRegion && view->hasImage();
    const Bitmap picture = view->bitmap();
    view->setRegions(
        wanted ? relativeRegions(readNamedRegions(picture.metadata()), picture.size()) : QList<FaceRegion>());
}

void ViewOverlays::restoreShowState()
{
    const QSettings &store = AppSettings::instance()->settings();
    if (store.value("Viewer/showState").toBool())
        return;
    MyBitmapView *view = window->bitmapView();
    view->setHistogramVisible(store.value("Viewer/showHisto").toBool());
    view->setShowGrid(store.value("Viewer/showGrid").toBool());
    setInfoVisible(store.value("Viewer/showInfo", view->isInfoVisible()).toBool());
}

void ViewOverlays::storeShowState() const
{
    QSettings &store = AppSettings::instance()->settings();
    const MyBitmapView *view = window->bitmapView();
    store.setValue("Viewer/showHisto", view->isHistogramVisible());
    store.setValue("Viewer/showInfo", view->isInfoVisible());
    store.setValue("Viewer/showGrid", view->showGrid());
}

#include "moc_viewoverlays.cpp"
