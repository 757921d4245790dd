#include "viewer/tools/viewspotlightaction.h"

#include "viewer/tools/toolprocesses.h"
#include "views/edit/bitmapundo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

ViewSpotlightAction::ViewSpotlightAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : ViewAction(host, undoStack, parent)
    , currentRect(view->selectionRect())
{
    setViewMode(MyBitmapView::SelectionMode);

    opacitySpin = addSetting(tr("Opacity"), 0, 60);
    addResetButton({ opacitySpin });
    brightnessSpin = addSetting(tr("Brightness"), -100, 0);
    addResetButton({ brightnessSpin });
    blurSpin = addSetting(tr("Blur"), 0, 0);
    addResetButton({ blurSpin });
    redSpin = addSetting(tr("Red"), -100, 0);
    greenSpin = addSetting(tr("Green"), -100, 0);
    blueSpin = addSetting(tr("Blue"), -100, 0);
    addResetButton({ redSpin, greenSpin, blueSpin });
    undoButton = addButton(tr("Undo"), [this] { onRemove(); });
    undoButton->setToolTip(tr("Remove last drawn rectangle"));
    undoButton->setEnabled(!currentRect.isEmpty());
    addSeparator();
    addButton(tr("Apply"), [this] { onApply(); });
    addButton(tr("Cancel"), [this] { deleteLater(); });

    connect(view, &MyBitmapView::selectionStarted, this, &ViewSpotlightAction::onSelectionStarted);
    connect(view, &MyBitmapView::selectionChangedEnd, this, &ViewSpotlightAction::onSelectionChangedEnd);
    connect(host, &MyView::loaded, this, [this] { renderTimer.start(0); });
    connect(&renderTimer, &QTimer::timeout, this, &ViewSpotlightAction::renderPreview);
    renderTimer.setSingleShot(true);
    renderTimer.start(100);
}

ViewSpotlightAction::~ViewSpotlightAction()
{
    ViewSpotlightAction::cancel();
}

QSpinBox *ViewSpotlightAction::addSetting(const QString &label, int minimum, int value)
{
    addLabel(label);
    QSpinBox *spin = addSpinBox(minimum, 100, value);
    connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, [this] { renderTimer.start(500); });
    return spin;
}

void ViewSpotlightAction::addResetButton(const QList<QSpinBox *> &spins)
{
    const QToolButton *reset = addToolButton("cmd_reset.png", tr("Reset"));
    for (QSpinBox *spin : spins)
        connect(reset, &QToolButton::clicked, spin, [spin, initial = spin->value()] { spin->setValue(initial); });
    addSeparator();
}

BitmapProcessSpotlight ViewSpotlightAction::spotlight() const
{
    BitmapProcessSpotlight process;
    process.rects = rects;
    process.rects.append(currentRect);
    process.opacity = opacitySpin->value();
    process.brightness = brightnessSpin->value();
    process.red = redSpin->value();
    process.green = greenSpin->value();
    process.blue = blueSpin->value();
    process.blur = blurSpin->value();
    return process;
}

// Whatever else the view shows is another file or page, on which baseImage must never be put.
bool ViewSpotlightAction::showsPreview() const
{
    return !preview.isNull() && view->bitmap() == preview;
}

void ViewSpotlightAction::renderPreview()
{
    renderTimer.stop();
    if (!view->hasImage() || view->isReduced())
        return;
    if (!showsPreview())
        baseImage = view->bitmap();
    BitmapProcessSpotlight process = spotlight();
    process.bitmap = baseImage;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    if (view->applyProcess(&process))
        preview = view->bitmap();
    QGuiApplication::restoreOverrideCursor();
    // While a button is down, the selection is the one that the user is drawing.
    if (!QGuiApplication::mouseButtons())
        view->setSelection(currentRect);
}

void ViewSpotlightAction::cancel()
{
    renderTimer.stop();
    if (showsPreview())
        applyBitmapToView(view, baseImage);
    preview = baseImage = Bitmap();
}

bool ViewSpotlightAction::hasResult() const
{
    return showsPreview() && (!rects.isEmpty() || !currentRect.isEmpty());
}

void ViewSpotlightAction::settle()
{
    if (hasResult())
        onApply();
    else
        cancel();
}

void ViewSpotlightAction::onSelectionStarted()
{
    if (!currentRect.isEmpty())
        rects.append(std::exchange(currentRect, QRect()));
}

void ViewSpotlightAction::onSelectionChangedEnd()
{
    if (!view->selectionRect().isValid())
        return;
    currentRect = view->selectionRect();
    undoButton->setEnabled(true);
    renderPreview();
}

void ViewSpotlightAction::onRemove()
{
    // After a click beside the rectangles none is current, and the last finished one has to go.
    if (currentRect.isEmpty() && !rects.isEmpty())
        rects.removeLast();
    currentRect = rects.isEmpty() ? QRect() : rects.takeLast();
    undoButton->setEnabled(!currentRect.isEmpty());
    renderPreview();
}

void ViewSpotlightAction::onApply()
{
    cancel();
    BitmapProcessSpotlight process = spotlight();
    finish(process);
}

#include "moc_viewspotlightaction.cpp"
