// The children that float over the image: information text, histogram and navigator.
#include "views/picture/mybitmapview.h"

#include "core/pathparts.h"
#include "items/model/iteminfo.h"
#include "items/templates/templateengine.h"
#include "views/filelist/myhistogram.h"
#include "views/info/infolabel.h"
#include "views/picture/panwidget.h"
#include "widgets/diskanswer.h"

#include <QRegularExpression>

// Made when it is first shown: a style sheet costs more than the rest of the view.
void MyBitmapView::createInfoLabel()
{
    // Reads the stored style closure, so setInfoOverlay may run long before the label exists and
    // still decide how it looks.
    infoLabel = new InfoLabel(this);
    infoLabel->setRichText(true, false);
    if (styleInfoLabel)
        styleInfoLabel();
}

void MyBitmapView::setInfoOverlay(const QString &text, const QColor &textColor, const QColor &backColor, int opacity,
    const QFont &font, int position, bool richText, bool stretch, const InfoDataCallback &callback)
{
    infoTemplate = text;
    infoPosition = position;
    infoCallback = callback;
    // The closure holds copies of the arguments but looks up infoLabel when it runs. It is applied
    // below if the label exists, and otherwise by createInfoLabel.
    styleInfoLabel = [=] {
        setOverlayStyle(infoLabel, textColor, backColor, opacity, font);
        infoLabel->setRichText(richText, stretch);
    };
    if (infoLabel)
        styleInfoLabel();
    refreshInfo();
    placeOverlays();
}

void MyBitmapView::setInfoVisible(bool on)
{
    interaction = on ? interaction | InfoShown : interaction & ~InfoShown;
    if (on && !infoLabel)
        createInfoLabel();
    if (infoLabel)
        infoLabel->setVisible(on);
    // Must follow setVisible, because refreshInfo returns early for a hidden label.
    refreshInfo();
}

void MyBitmapView::refreshInfo()
{
    if (!infoLabel || infoLabel->isHidden())
        return;
    // With an image the text is left to the timer, since building it may ask the disk; without one
    // the label is emptied at once.
    if (hasImage())
        infoTimer.start();
    else
        infoLabel->setInfoText(QString());
}

// Collects what the template can refer to, expands it and places the label, whose size may have
// changed with the text. The label must exist.
void MyBitmapView::updateInfoText()
{
    if (!hasImage())
        return;
    TemplateData data;
    data.counter = 1;
    data.metadata = shown.metadata();
    data.loadedImage = loadedFromFile ? &information.info : nullptr;
    data.bitmap = isReduced() ? nullptr : shown.zovBitmap();
    // The closure takes a copy of the path. If no answer comes back, default facts stand in and
    // the text is built without the file's own.
    const platform::FileFacts facts
        = askDiskBriefly([file = path] { return platform::readFileFacts(file); }).value_or(platform::FileFacts());
    const PathParts parts(path);
    data.setItemSource(new ItemFileInfo(parts.folder, { parts.fileName(), facts }));
    data.path = path;
    // The callback can change what was filled in so far. Zoom is set after it and wins, while the
    // flags are added to those the callback set.
    if (infoCallback)
        infoCallback(data);
    data.zoom = int(horizontalZoom);
    data.flags |= TemplateData::HasRatingAndLabel;
    if (infoLabel->isRichText())
        data.flags |= TemplateData::EscapeHtml;

    QString text;
    // The clean-up below works in two steps: "Lake () ()" first becomes "Lake " and then "Lake",
    // so the trailing space has to go last.
    expandTemplateString(infoTemplate, text, data);
    // Photos without a rating or a camera would show "() () ()".
    text.remove(QRegularExpression("\\(\\) ?")).remove(QRegularExpression("\\s+$"));
    infoLabel->setInfoText(text);
    placeInfoLabel();
}

// The positions count through a grid of three by three.
void MyBitmapView::placeInfoLabel()
{
    if (!infoLabel || infoPosition < 0 || infoPosition > 8)
        return;
    // Position 5 is column 2, row 1. With 600 x 400 pixels to spare it gives x = 600 * 2 / 2 = 600
    // and y = 400 * 1 / 2 = 200, the middle of the right edge.
    const int column = infoPosition % 3;
    const QSize spare = size() - infoLabel->size();
    QRect place(QPoint(spare.width() * column / 2, spare.height() * (infoPosition / 3) / 2), infoLabel->size());
    const QWidget *panel = histogramPanel;
    if (panel && !panel->isHidden() && panel->geometry().intersects(place)) {
        // Goes below the histogram if it fits there, else above it. With the panel's bottom at
        // 153, a label 40 high and a view 200 high, 193 < 200 holds and the label takes rows 154
        // to 193.
        if (panel->geometry().bottom() + place.height() < height())
            place.moveTop(panel->geometry().bottom() + 1);
        else
            place.moveBottom(panel->geometry().top() - 1);
    }
    infoLabel->move(place.topLeft());
    infoLabel->setAlignment(column == 0 ? Qt::AlignLeft : column == 2 ? Qt::AlignRight : Qt::AlignCenter);
}

void MyBitmapView::placeOverlays()
{
    // The histogram comes first, as the label gives way to its final place.
    if (MyHistogram *panel = histogram()) {
        panel->resize(panel->naturalSize());
        panel->placeInParent();
    }
    placeInfoLabel();
}

MyHistogram *MyBitmapView::histogram() const
{
    // The cast relies on createHistogram storing nothing but a MyHistogram here.
    return static_cast<MyHistogram *>(histogramPanel.data());
}

void MyBitmapView::createHistogram(const QByteArray &state)
{
    delete histogramPanel;
    auto *panel = new MyHistogram(this);
    histogramPanel = panel;
    panel->setClosable(true);
    panel->setCursor(Qt::ArrowCursor);
    panel->hide();
    panel->setGeometry(QRect(QPoint(0, 4), panel->naturalSize()));
    panel->setPicture(movie ? nullptr : shown.zovBitmap());
    connect(panel, &MyHistogram::moved, this, &MyBitmapView::placeInfoLabel);
    // The look set below is the default for a state that could not be restored.
    if (panel->restoreState(state))
        return;
    panel->setOpacity(128);
    panel->setRoundedFrame(true);
}

QByteArray MyBitmapView::histogramState() const
{
    return histogram() ? histogram()->saveState() : QByteArray();
}

void MyBitmapView::setHistogramVisible(bool on)
{
    if (histogramPanel)
        histogramPanel->setVisible(on);
    // Needed for hiding too, since the label can then return to its own place.
    placeInfoLabel();
}

bool MyBitmapView::isHistogramVisible() const
{
    return histogramPanel && !histogramPanel->isHidden();
}

void MyBitmapView::feedPanels()
{
    // A movie gives the panels an empty bitmap, so they don't show a still that no longer matches.
    const Bitmap still = movie ? Bitmap() : shown;
    if (histogram())
        histogram()->setPicture(still.zovBitmap());
    if (navigator)
        navigator->setBitmap(still);
}

void MyBitmapView::setNavigatorVisible(bool on)
{
    // After this test, switching off finds a navigator and switching on finds none.
    if (on == (navigator != nullptr))
        return;
    if (!on) {
        preferredNavigatorSize = navigator->preferredSize();
        navigator->hide();
        // The member is cleared before the object goes, and deletion waits for the event loop, so
        // a call that comes from one of the navigator's own handlers returns into a live object.
        std::exchange(navigator, nullptr)->deleteLater();
        return;
    }
    navigator = new PanWidget(this);
    navigator->setMinimumSize(60, 60);
    if (preferredNavigatorSize.isValid())
        navigator->setPreferredSize(preferredNavigatorSize);
    connect(navigator, &PanWidget::selectionMoved, this, &MyBitmapView::onPanSelectionMoved);
    // Queued, so the bitmap is set after the navigator has finished resizing and not in the middle
    // of it.
    connect(
        navigator, &PanWidget::bitmapAreaResized, this, &MyBitmapView::onPanBitmapAreaResized, Qt::QueuedConnection);
    onPanBitmapAreaResized();
}

void MyBitmapView::setNavigatorSize(const QSize &size)
{
    preferredNavigatorSize = size.isEmpty() ? QSize(90, 90) : size;
    if (!navigator)
        return;
    navigator->setPreferredSize(preferredNavigatorSize);
    onPanBitmapAreaResized();
}

QSize MyBitmapView::navigatorSize() const
{
    return navigator ? navigator->preferredSize() : preferredNavigatorSize;
}

void MyBitmapView::updateNavigatorRect()
{
    if (!navigator)
        return;
    // dragSelection comes through here at every step, which keeps the navigator out of the way
    // while a selection is drawn.
    if (dragMode == Selecting) {
        navigator->hide();
        return;
    }
    navigator->setZoomedSize(displayed);
    // -1 marks a direction that cannot scroll. An 800 x 600 view that is scrolled by 120 and moves
    // sideways only gives (-1 for y) the rectangle 120, -1, 800 x 600.
    navigator->setVisibleRect(
        QRect(scrollMax.x() > 0 ? scroll.x() : -1, scrollMax.y() > 0 ? scroll.y() : -1, width(), height()));
}

void MyBitmapView::onPanBitmapAreaResized()
{
    if (navigator)
        navigator->setBitmap(movie ? Bitmap() : shown);
    updateNavigatorRect();
}

void MyBitmapView::onPanSelectionMoved(const QRect &area, bool)
{
    scrollTo(area.topLeft());
}
