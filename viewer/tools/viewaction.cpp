#include "viewer/tools/viewaction.h"

#include "edit/bitmapviewprocess.h"
#include "viewer/view/mybitmapview.h"
#include "viewer/view/myview.h"

ViewAction::ViewAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : QToolBar(parent)
    , host(host)
    , view(host->bitmapView())
    , undoStack(undoStack)
    , savedFlags(view->interactionFlags())
{
    setIconSize(QSize(16, 16));
    layout()->setSpacing(3);
}

ViewAction::~ViewAction()
{
    setViewMode(savedFlags);
    view->setFocus(Qt::OtherFocusReason);
}

void ViewAction::setViewMode(int flags)
{
    const int smoothing = MyBitmapView::SmoothZoomOut | MyBitmapView::SmoothZoomIn;
    view->setInteractionFlags((flags & ~smoothing) | (view->interactionFlags() & smoothing));
}

void ViewAction::finish(BitmapProcessBase &process)
{
    if (BitmapViewProcess(view, undoStack).apply(process))
        emit actionDone();
    deleteLater();
}

void ViewAction::addLabel(const QString &text)
{
    addWidget(new QLabel(' ' + text, this));
}

QSpinBox *ViewAction::addSpinBox(int minimum, int maximum, int value)
{
    auto *spin = new QSpinBox(this);
    spin->setRange(minimum, maximum);
    spin->setValue(value);
    addWidget(spin);
    return spin;
}

QPushButton *ViewAction::addButton(const QString &text, const std::function<void()> &onClicked)
{
    auto *button = new QPushButton(text, this);
    connect(button, &QPushButton::clicked, this, onClicked);
    addWidget(button);
    return button;
}

#include "moc_viewaction.cpp"
